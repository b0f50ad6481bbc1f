import { addToCanvas, buildContentNode, newNodeSize } from '@/canvas/model/commands/addNodes';
import { requestNodeFocus } from '@/canvas/model/commands/nodeFocus';
import { fitMediaNodeSize } from '@/canvas/model/mediaSize';
import { withoutUndefined } from '@/canvas/model/nodeData';
import { tagOriginalityChannel } from '@/canvas/model/originality/nodeOriginality';
import { placeInView } from '@/canvas/model/placement/placeInView';
import { peekCanvasReadonly } from '@/canvas/model/readonlyState';
import { assetHashOf } from '@/common/assetUrl';
import { leftOriginProject } from '@/projects/open/openProject';
import type { CutPlacement } from './delivery';

const finishedCuts = new Set<string>();

/** A film that came out of the editor isn't meant to go into it by itself. */
export const isFinishedCut = (nodeId: string): boolean => finishedCuts.has(nodeId);

/** Puts a finished cut where the user sees it, on the canvas of the project that it was made in. */
export function placeCutNode(projectId: string, { assetUrl, kind, ...described }: CutPlacement): void {
  if (leftOriginProject(projectId) || peekCanvasReadonly()) throw new Error('画布当前不可编辑');
  const data = withoutUndefined({
    ...described,
    [kind]: assetUrl,
    hash: assetHashOf(assetUrl),
    mode: kind === 'audio' ? ('AUDIO' as const) : ('VIDEO' as const),
    status: 'success' as const,
  });
  const size = kind === 'audio' ? newNodeSize : fitMediaNodeSize(16, 9);
  const position = placeInView({ block: size });
  const node = buildContentNode(position, tagOriginalityChannel('local-edit', data), { size });
  if (!addToCanvas({ nodes: [node], select: true })) return;
  finishedCuts.add(node.id);
  requestNodeFocus(node.id);
}
