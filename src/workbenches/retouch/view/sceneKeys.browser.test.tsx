import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Modal } from '@/kit/overlays/Modal';
import type { RetouchScene } from '../scene/openScene';
import { listenToSceneKeys } from './sceneKeys';

test('Delete leaves the marks on the photo alone under a dialog, also after a click beside that', async () => {
  const deleteSelection = vi.fn();
  const state = { getState: () => ({ framing: undefined }) };
  const scene = { state, deleteSelection } as unknown as RetouchScene;
  onTestFinished(listenToSceneKeys(scene, document.createElement('section')));
  const dialog = (open: boolean) => (
    <Modal open={open} title="参考图" classNames={{ scrim: 'beside' }} onClose={() => {}} />
  );
  const { rerender } = await render(dialog(true));
  await expect.poll(() => document.activeElement).not.toBe(document.body);
  await userEvent.click(document.querySelector('.beside') as Element, { position: { x: 5, y: 5 } });
  expect(document.activeElement).toBe(document.body);
  await userEvent.keyboard('{Delete}');
  expect(deleteSelection).not.toHaveBeenCalled();
  await rerender(dialog(false));
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  await userEvent.keyboard('{Delete}');
  expect(deleteSelection).toHaveBeenCalledOnce();
});
