/**
 * Paid work whose results a workbench keeps in its node. Whatever happens meanwhile (another project, a deletion with its
 * undo, a second window, a full disk, a crash), each result reaches the node that ordered it, once:
 *
 *     const drawing: NodeWorkKind<PageChange> = {
 *       name: 'comic.page',
 *       merge: (data, change) => comicPatch(data, withPage(change)),
 *       settle: (data, { isRunning }) => comicPatch(data, abortPages(page => !isRunning(page.id))),
 *     };
 *     registerNodeWork(drawing); // in the entry's `startPage`
 *
 *     startNodeWork(drawing, { nodeId, part: page.id }, async ({ land, signal }) => {
 *       await land({ id: page.id, status: 'generating' });
 *       const taskId = page.taskId ?? (await orderPage(page, signal));
 *       await land({ id: page.id, taskId }); // before anybody waits for it
 *       const image = await fetchPage(taskId, signal); // stored as a file
 *       await land({ id: page.id, status: 'done', image, taskId: undefined });
 *     });
 *
 * What the user changes on screen needs none of this:
 *
 *     changeWorkbench(nodeId, data => comicPatch(data, withTitle(title)));
 *
 * The fields that a workbench writes stand in its `nodeKind.ts`; those that any node may hold, in
 * canvas/model/nodeFields.ts.
 */
import { nodeWork } from './services';

export type { NodeWorkKind, NodeWorkTools, RunningNodeWork, SettledNode } from './work/records';

export const { startNodeWork, findNodeWork, changeWorkbench, registerNodeWork } = nodeWork;
