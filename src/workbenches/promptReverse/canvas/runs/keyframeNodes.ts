import { addToCanvas, buildContentNode } from '@/canvas/model/commands/addNodes';
import { buildConnection } from '@/canvas/model/connections';
import { promptReverseViewMode } from '@/canvas/model/promptReverse';
import type { CanvasNodeData } from '@/canvas/model/records';
import { autoNameFrom, contentNode } from '@/canvas/view/results/besideSource';
import { madeFrom } from '@/canvas/view/results/derivedImages';
import { keyframePosition, keyframeSize } from './layoutKeyframes';

export const keyframeNodeId = (resultId: string, index: number): string => `${resultId}-kf${index + 1}`;

export interface FilmKeyframes {
  /** The film's node. */
  sourceId: string;
  /** Each as a node holds it; nothing for one that is known to its node alone. */
  pictures: readonly (CanvasNodeData | null)[];
}

/** Puts key frames beside their result, but for those that are there. Their film may have been deleted meanwhile. */
export function addKeyframes(resultId: string, { sourceId, pictures }: FilmKeyframes): void {
  const [result, source] = [contentNode(resultId), contentNode(sourceId)];
  if (!result) return;
  const size = keyframeSize(source);
  for (const [index, picture] of pictures.entries()) {
    const id = keyframeNodeId(resultId, index);
    if (!picture || contentNode(id)) continue;
    const data: CanvasNodeData = {
      ...madeFrom(source ? [source] : [], { mode: 'IMAGE', ...picture }, id),
      viewModeName: promptReverseViewMode,
      refNodeIds: [sourceId],
      autoName: autoNameFrom(`参考图${index + 1}`, source),
      status: 'success',
    };
    const node = buildContentNode(keyframePosition(result.position, size, index), data, { id, size });
    const connections = source ? [buildConnection(sourceId, id, Date.now())] : [];
    addToCanvas({ nodes: [node], connections, comesWith: resultId });
  }
}
