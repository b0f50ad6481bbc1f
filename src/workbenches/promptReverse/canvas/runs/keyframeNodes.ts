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
  /** The pictures as node data; null for a picture that only its node has. */
  pictures: readonly (CanvasNodeData | null)[];
}

/** Adds the missing key frames beside their result. Their film may have been deleted meanwhile. */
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
