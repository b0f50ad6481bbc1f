/*
 * Tidies nodes of the open document. The current nodes become one graph per parent, a worker
 * computes the places, and the result is checked against the document as it is by then, since it
 * may have changed during the wait. Boxes are then moved clear of their siblings, group frames
 * grow around them, and everything is written in a single change. One flag for the whole module
 * lets only one run happen at a time.
 */
import { boxAround } from '@/canvas/model/boxes';
import { changeNodes } from '@/canvas/model/commands/changeNodes';
import { syncFoldGroupAnchors } from '@/canvas/model/folds/multiStack';
import { offsetBetween, orderGroupMembers, shifted } from '@/canvas/model/geometry';
import { openDocument } from '@/canvas/model/openDocument';
import { overlaps } from '@/canvas/model/placement/boxSearch';
import { findFreePlacement } from '@/canvas/model/placement/findFreePlacement';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { groupBy } from '@/common/groupBy';
import { createLog } from '@/common/log';
import { toast } from '@/kit/dialogs/toast';
import { currentProject, leftOriginProject } from '@/projects/open/openProject';
import { createLayout, type Layout, type Placed } from '../../flow/projection/layout';
import { canvasViewport } from '../../flow/viewport/canvasViewport';
import { growToHoldMembers, type Member, visibleMembers, withPositions } from '../arrangeGroup';
import type { LayoutBox, LayoutGraph } from './layOutGraph';

const log = createLog('canvas');

/** Groups and decks move as single boxes, and nodes stay in their group: one graph for each parent. */
export function graphsToLayOut({ placed, links }: Layout, nodeIds?: readonly string[]): LayoutGraph[] {
  // An empty list asks for nothing; only a missing one asks for all.
  const asked = new Set(nodeIds ?? placed.map(({ id }) => id));
  // A node with an asked ancestor is left out, as it moves along with that ancestor.
  const units = placed.filter(
    ({ id, ancestorIds }) => asked.has(id) && !ancestorIds.some(up => asked.has(up)),
  );
  return [...groupBy(units, ({ ancestorIds }) => ancestorIds[0]).values()].map(siblings => {
    const ids = new Set(siblings.map(({ id }) => id));
    // Looks from the node itself upwards, so a link to a deep member counts for the sibling that
    // contains it.
    const unitOf = ({ id, ancestorIds }: Placed) => [id, ...ancestorIds].find(each => ids.has(each));
    // The node's own position replaces x and y of the box, because results are written back as
    // positions within the parent.
    return {
      boxes: orderGroupMembers(siblings.map(({ id, node, box }) => ({ ...box, ...node.position, id }))),
      links: links.flatMap((link): LayoutGraph['links'] => {
        const [source, target] = [unitOf(link.source), unitOf(link.target)];
        return source && target && source !== target ? [[source, target]] : [];
      }),
    };
  });
}

function layOutInWorker(graphs: LayoutGraph[]): Promise<LayoutBox[]> {
  const worker = new Worker(new URL('./layout.worker.ts', import.meta.url), { type: 'module' });
  return new Promise<LayoutBox[]>((resolve, reject) => {
    worker.onmessage = ({ data }) => resolve(data);
    // An error in the worker becomes a rejection, which layOut reports; the worker is terminated
    // in either case.
    worker.onerror = ({ message }) => reject(new Error(message));
    worker.postMessage(graphs);
  }).finally(() => worker.terminate());
}

/** Tidied nodes need more room. Where they would cover others, they move together to the nearest free place. */
export function keepClear(boxes: readonly LayoutBox[], siblings: readonly Member[]): LayoutBox[] {
  const ids = new Set(boxes.map(({ id }) => id));
  const occupied = siblings.filter(({ id }) => !ids.has(id));
  const block = boxAround(boxes);
  if (!block || !occupied.some(other => boxes.some(box => overlaps(other, box)))) return [...boxes];
  // An anchor without size or gap at the block's own corner makes the search start from where the
  // block is.
  const anchor = { x: block.x, y: block.y, width: 0, height: 0 };
  const { position } = findFreePlacement({ anchor, anchorGap: 0, block, occupied });
  const offset = offsetBetween(block, position);
  return boxes.map(box => ({ ...box, ...shifted(box, offset) }));
}

let isRunning = false;

/** Tidies the given nodes, or all, as one undo step. Answers whether they are tidy now. */
async function layOut(nodeIds?: readonly string[]): Promise<boolean> {
  // A second request during a run is refused, not queued.
  if (isRunning || isCanvasReadonly()) return false;
  const projectId = currentProject()?.id;
  const layout = createLayout(openDocument.nodes, openDocument.connections);
  isRunning = true;
  try {
    const boxes = await layOutInWorker(graphsToLayOut(layout, nodeIds));
    // The user may have opened another project during the wait, and these places must not be
    // written there.
    if (leftOriginProject(projectId)) return false;
    // Turns null into undefined, which is what a node without ancestors has in the comparison
    // below.
    const parentOf = (id: string) => openDocument.node(id)?.parentId ?? undefined;
    // A place is worth nothing to a node that has changed its group meanwhile.
    const valid = boxes.filter(({ id }) => parentOf(id) === layout.byId.get(id)?.ancestorIds[0]);
    const clear = [...groupBy(valid, ({ id }) => parentOf(id))].flatMap(([groupId, siblings]) =>
      keepClear(siblings, visibleMembers(openDocument.nodes, groupId)),
    );
    const moved = withPositions(openDocument.nodes, new Map(clear.map(({ id, x, y }) => [id, { x, y }])));
    // Only parents of nodes that were laid out need a larger frame; nodes at the top level add
    // none.
    const groupIds = new Set(valid.flatMap(({ id }) => parentOf(id) ?? []));
    changeNodes(syncFoldGroupAnchors([...groupIds].reduce(growToHoldMembers, moved)));
    return true;
  } catch (error) {
    log.error('自动整理失败', error);
    toast.error('自动整理失败，请重试');
    return false;
  } finally {
    isRunning = false;
  }
}

/** Tidies the whole canvas, and shows it. */
export async function handleAutoLayout(): Promise<void> {
  // The view moves only after success; tidying a selection leaves it alone.
  if (await layOut()) canvasViewport.fitView({ durationMs: 400, padding: 0.2 });
}

export async function onAutoLayoutSelection(): Promise<void> {
  await layOut(openDocument.selectedNodeIds);
}
