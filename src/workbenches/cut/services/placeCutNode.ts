import { addToCanvas, buildContentNode, newNodeSize } from '@/canvas/model/commands/addNodes';
import { requestNodeFocus } from '@/canvas/model/commands/nodeFocus';
import { fitMediaNodeSize } from '@/canvas/model/mediaSize';
import { withoutUndefined } from '@/canvas/model/nodeData';
import { tagOriginalityChannel } from '@/canvas/model/originality/nodeOriginality';
import { placeInView } from '@/canvas/model/placement/placeInView';
import { peekCanvasReadonly } from '@/canvas/model/readonlyState';
import { selectsItself } from '@/canvas/view/results/besideSource';
import { assetHashOf } from '@/common/assetUrl';
import { leftOriginProject } from '@/projects/open/openProject';
import type { CutPlacement } from './delivery';

const finishedCuts = new Set<string>();

/** A film that came out of the editor is selected then, and isn't meant to go into it. With others it is. */
export const isFinishedCut = ([nodeId = '', ...others]: readonly string[]): boolean =>
  others.length === 0 && finishedCuts.has(nodeId);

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
  const select = selectsItself();
  if (!addToCanvas({ nodes: [node], select })) return;
  finishedCuts.add(node.id);
  if (select) requestNodeFocus(node.id);
}
