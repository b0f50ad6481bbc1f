import { expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { renderHook } from 'vitest-browser-react';
import { leaveWorkbenches } from '@/projects/leaving/leaveGuards';
import type { KeptScene } from '../scene/openScene';
import { useRetouchScene } from './useRetouchScene';

function openStage() {
  const stage = document.body.appendChild(document.createElement('div'));
  stage.style.cssText = 'position: fixed; inset: 0; width: 600px; height: 400px';
  onTestFinished(() => stage.remove());
  return stage;
}

const photo = Object.assign(document.createElement('canvas'), { width: 3000, height: 2000 });
const request = {
  imageUrl: photo.toDataURL(),
  isBoard: false,
  kept: undefined,
  marks: undefined,
  onMarks() {},
  onKeep() {},
};

test('a text that is being written on a photo stays when the window closes', async () => {
  const stage = openStage();
  const onMarks = vi.fn();
  const { result } = await renderHook(() => useRetouchScene({ current: stage }, { ...request, onMarks }));
  await expect.poll(() => result.current.scene).toBeDefined();
  result.current.scene?.setTool('text');
  await userEvent.click(stage, { position: { x: 300, y: 200 } });
  await userEvent.keyboard('oak door');
  await leaveWorkbenches();
  expect(JSON.stringify(onMarks.mock.lastCall)).toContain('oak door');
});

test('a photo whose panel was closed before it had opened is seen whole the next time', async () => {
  let kept: KeptScene | undefined;
  const open = (stage: HTMLElement) =>
    renderHook(() =>
      useRetouchScene(
        { current: stage },
        {
          ...request,
          kept,
          onKeep(scene) {
            kept = scene;
          },
        },
      ),
    );
  const stage = openStage();
  const emptied = vi.spyOn(stage, 'replaceChildren');
  const { unmount } = await open(stage);
  stage.remove();
  await unmount();
  await expect.poll(() => emptied).toHaveBeenCalled();
  const { result } = await open(openStage());
  await expect.poll(() => result.current.scene).toBeDefined();
  const { scene } = result.current;
  const { baseRect } = scene?.state.getState() ?? {};
  expect(baseRect && scene?.viewport.isInSight(baseRect)).toBe(true);
});
