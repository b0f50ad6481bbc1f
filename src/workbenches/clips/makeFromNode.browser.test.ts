import { node } from '@tests/builders/canvas';
import { expect, test, vi } from 'vitest';
import { onDeleteNodes } from '@/canvas/model/commands/deleteNodes';
import { openDocument } from '@/canvas/model/openDocument';
import { installCanvas, undoRouter } from '@/canvas/model/openHistory';
import { onWindowEvent } from '@/common/windowEvents';
import { useOpenProject } from '@/projects/open/openProject';
import { nodeWork } from '@/projects/services';
import type { ProjectListEntry } from '@/storage/projects/records';
import { addMadeMedia } from './addMadeMedia';
import { makeFromNode } from './makeFromNode';

nodeWork.start();

function enter(id: string) {
  useOpenProject.setState({ project: { id } as ProjectListEntry });
  installCanvas({ nodes: [node(id === 'first' ? 'film' : 'other', { video: 'asset:///film.mp4' })] });
}

/** A job that ends when the test says so, and what the node makes of it. */
function cut() {
  let finish = () => {};
  const done = new Promise<void>(resolve => (finish = resolve));
  const begin = vi.fn();
  const made = makeFromNode('film', async whenBack => {
    begin();
    await done;
    await whenBack('视频裁剪', 'cut');
    addMadeMedia('film', [{ kind: 'video', path: '/piece.mp4', feature: '视频裁剪', prompt: '' }]);
  });
  return { finish, made, begin };
}

test('what is made from a node waits until the user is back in its project, and is a step there', async () => {
  let said = '';
  onWindowEvent('global-toast', ({ message }) => (said = message));
  enter('first');
  const { finish, made } = cut();
  enter('second');
  finish();
  await expect.poll(() => said).toBe('视频裁剪已完成：关闭 Tavrel 前回到原项目，会放到画布上');
  expect(openDocument.nodeIds).toEqual(['other']);
  enter('first');
  await made;
  expect(openDocument.nodes).toHaveLength(2);
  undoRouter.handleUndo();
  expect(openDocument.nodeIds).toEqual(['film']);
});

test.each([false, true])('a node was deleted meanwhile, and is there again: %s', async isBack => {
  enter('first');
  const { finish, made, begin } = cut();
  await vi.waitFor(() => expect(begin).toHaveBeenCalled());
  onDeleteNodes(['film']);
  await new Promise(resolve => setTimeout(resolve));
  if (isBack) undoRouter.handleUndo();
  finish();
  await made;
  expect(openDocument.nodes).toHaveLength(isBack ? 2 : 0);
});
