import { addToCanvas, buildContentNode } from '@/canvas/model/commands/addNodes';
import { buildConnection } from '@/canvas/model/connections';
import { promptReverseViewMode } from '@/canvas/model/promptReverse';
import type { CanvasNodeData } from '@/canvas/model/records';
import { autoNameFrom, contentNode } from '@/canvas/view/results/besideSource';
import { madeFrom } from '@/canvas/view/results/derivedImages';
import { currentProject } from '@/projects/open/openProject';
import { persistImageBlob } from '@/storage/assets/persistImage';
import type { KeyframeReference } from '../../records';
import { keyframePosition, keyframeSize } from './layoutKeyframes';

export const keyframeNodeId = (resultId: string, index: number): string => `${resultId}-kf${index + 1}`;

interface KeyframePlace {
  resultId: string;
  sourceId: string;
  index: number;
}

function addKeyframe({ resultId, sourceId, index }: KeyframePlace, media: CanvasNodeData): void {
  const [result, source] = [contentNode(resultId), contentNode(sourceId)];
  const id = keyframeNodeId(resultId, index);
  if (!result || !source || contentNode(id)) return;
  const data: CanvasNodeData = {
    ...madeFrom([source], { mode: 'IMAGE', ...media }, id),
    viewModeName: promptReverseViewMode,
    refNodeIds: [sourceId],
    autoName: autoNameFrom(`参考图${index + 1}`, source),
    status: 'success',
  };
  const size = keyframeSize(source);
  const node = buildContentNode(keyframePosition(result.position, size, index), data, { id, size });
  const connections = [buildConnection(sourceId, id, Date.now())];
  addToCanvas({ nodes: [node], connections, comesWith: resultId });
}

const isStored = (image: string | undefined): image is string =>
  image !== undefined && !image.startsWith('data:');

/** Puts the key frames on the canvas, but for those that are there. Answers their stored addresses. */
export function showKeyframes(
  references: readonly KeyframeReference[],
  { resultId, sourceId }: Pick<KeyframePlace, 'resultId' | 'sourceId'>,
): Promise<(string | null)[]> {
  const projectId = currentProject()?.id ?? '';
  return Promise.all(
    references.map(async ({ name, dataUrl }, index) => {
      const present = contentNode(keyframeNodeId(resultId, index))?.data.image;
      if (isStored(present)) return present;
      const picture = await (await fetch(dataUrl)).blob();
      const media = await persistImageBlob(picture, { projectId, baseName: name });
      addKeyframe({ resultId, sourceId, index }, media);
      return isStored(media.image) ? media.image : null;
    }),
  );
}

/** Brings back the key frames of a resumed run that are no longer on the canvas. */
export function restoreKeyframes(
  keyframes: readonly { path: string | null }[],
  place: Pick<KeyframePlace, 'resultId' | 'sourceId'>,
): void {
  for (const [index, { path }] of keyframes.entries()) {
    if (path) addKeyframe({ ...place, index }, { image: path });
  }
}
