import { node } from '@tests/builders/canvas';
import { Folder } from 'lucide-react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render, renderHook } from 'vitest-browser-react';
import { openDocument } from '@/canvas/model/openDocument';
import { installCanvas } from '@/canvas/model/openHistory';
import { setProjectReadonly } from '@/canvas/model/readonlyState';
import { draggedNode } from '@/canvas/view/import/dragTypes';
import { toast } from '@/kit/dialogs/toast';
import { followLibraryAssets } from '@/library/items/libraryAssets';
import { libraryManager } from '@/storage/services';
import { AssetPopover } from './assets/AssetPopover';
import { ProjectMenu } from './project/ProjectMenu';
import { Rail } from './Rail';
import { useRailPopovers } from './useRailPopovers';

test('a popover outlasts a short absence of the pointer, and a pin outlasts everything but its own click', async () => {
  const { result, act } = await renderHook(() => useRailPopovers());
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const steps = [
    ['hoverOpen', 'a', 0, 'a'],
    ['hoverClose', 'a', 199, 'a'],
    ['hoverOpen', 'a', 500, 'a'],
    ['hoverClose', 'a', 200, null],
    ['togglePin', 'a', 0, 'a'],
    ['hoverClose', 'a', 500, 'a'],
    ['hoverOpen', 'b', 0, 'a'],
    ['togglePin', 'a', 0, null],
  ] as const;
  for (const [action, id, waitMs, openId] of steps) {
    await act(() => {
      result.current[action](id);
      vi.advanceTimersByTime(waitMs);
    });
    expect(result.current.openId, `${action} ${id}`).toBe(openId);
  }
});

test('a read-only canvas is not cleared, and says why instead of reporting success', async () => {
  installCanvas({ nodes: [node('a')] });
  const [success, warning] = [vi.spyOn(toast, 'success'), vi.spyOn(toast, 'warning')];
  await render(<ProjectMenu pinned onRequestClose={() => {}} />);
  await page.getByRole('menuitem', { name: '清空画布' }).click();
  setProjectReadonly(true);
  onTestFinished(() => setProjectReadonly(false));
  await page.getByRole('menuitem', { name: '清空' }).click();
  expect(openDocument.nodeIds).toEqual(['a']);
  expect(success).not.toHaveBeenCalled();
  expect(warning).toHaveBeenCalledWith(expect.stringContaining('只读'));
});

test('an asset is dragged out of its popover, which stays until the drop', async () => {
  const text = '字'.repeat(50);
  const ids = [
    await libraryManager.saveTextToLibrary(text, '台词', '提示词'),
    await libraryManager.saveTextToLibrary('别的', '别的', '其他'),
  ];
  onTestFinished(() => libraryManager.deleteAssets(ids));
  const dropped = vi.fn();
  await render(
    <div style={{ width: 48 }}>
      <Rail
        label="边栏"
        side="left"
        items={[{ id: 'assets', label: '资产', icon: Folder, Panel: AssetPopover }]}
      />
      <section
        aria-label="画布"
        style={{ height: 40, marginTop: 300 }}
        onDragOver={event => event.preventDefault()}
        onDrop={({ dataTransfer }) => dropped(draggedNode(dataTransfer))}
      />
    </div>,
  );
  onTestFinished(followLibraryAssets());
  await page.getByRole('button', { name: '资产' }).hover();
  await page.getByRole('button', { name: '提示词' }).click();
  await expect.element(page.getByText(text, { exact: true })).toBeVisible();
  await page.getByRole('listitem').dropTo(page.getByRole('region', { name: '画布' }));
  await expect
    .poll(() => dropped)
    .toHaveBeenCalledWith(expect.objectContaining({ mode: 'TEXT', prompt: text, name: '台词' }));
  await expect.element(page.getByRole('region', { name: '资产库' })).not.toBeInTheDocument();
});
