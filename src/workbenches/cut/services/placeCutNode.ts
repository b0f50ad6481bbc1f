import { addToCanvas, buildContentNode } from '@/canvas/model/commands/addNodes';
import { requestNodeFocus } from '@/canvas/model/commands/nodeFocus';
import { withoutUndefined } from '@/canvas/model/nodeData';
import { openDocument } from '@/canvas/model/openDocument';
import { tagOriginalityChannel } from '@/canvas/model/originality/nodeOriginality';
import { placeInView, revealFinished } from '@/canvas/model/placement/placeInView';
import { peekCanvasReadonly } from '@/canvas/model/readonlyState';
import { selectsItself } from '@/canvas/view/results/besideSource';
import { shapeOf } from '@/canvas/view/results/insertMedium';
import { assetHashOf } from '@/common/assetUrl';
import { onWindowEvent } from '@/common/windowEvents';
import { leftOriginProject } from '@/projects/open/openProject';
import type { CutPlacement } from './delivery';

let ownSelection: readonly string[] | undefined;
// A click leaves the selection as it is, and makes it the user's.
onWindowEvent('orvex_record_recent_click', ({ nodeId }) => {
  if (ownSelection?.includes(nodeId)) ownSelection = undefined;
});

/** A finished film is selected by itself, and isn't meant to go into the editor again. One that the user selects is. */
export const isFinishedCut = (selection: readonly string[]): boolean => selection === ownSelection;

/** Puts a finished cut where the user sees it, on the canvas of the project that it was made in. */
export async function placeCutNode(projectId: string, { assetUrl, kind, ...described }: CutPlacement) {
  const size = await shapeOf(kind, assetUrl);
  if (leftOriginProject(projectId) || peekCanvasReadonly()) throw new Error('画布当前不可编辑');
  const data = withoutUndefined({
    ...described,
    [kind]: assetUrl,
    hash: assetHashOf(assetUrl),
    mode: kind === 'audio' ? ('AUDIO' as const) : ('VIDEO' as const),
    status: 'success' as const,
  });
  const position = placeInView({ block: size });
  const node = buildContentNode(position, tagOriginalityChannel('local-edit', data), { size });
  const select = selectsItself();
  if (!addToCanvas({ nodes: [node], select }) || !select) return;
  ownSelection = openDocument.selectedNodeIds;
  requestNodeFocus(node.id);
  revealFinished(node.id);
}
