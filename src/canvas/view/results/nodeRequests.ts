import { newNodeSize, onNodeDrop } from '@/canvas/model/commands/addNodes';
import { requestNodeFocus } from '@/canvas/model/commands/nodeFocus';
import { expandCapsules } from '@/canvas/model/mentions/capsules';
import { createConfigNodeData, createVideoExtendNodeData } from '@/canvas/model/newNodeData';
import { openDocument } from '@/canvas/model/openDocument';
import { placeInView } from '@/canvas/model/placement/placeInView';
import { isUsableText } from '@/common/texts';
import { onWindowEvents, type WindowEvents } from '@/common/windowEvents';
import { toast } from '@/kit/dialogs/toast';
import { commandNeighbours } from '../commands/neighbours';
import { noteLastAdded } from '../menus/addNodeItems';
import { addBesideSource, autoNameFrom, contentNode } from './besideSource';
import { regeneratePanorama } from './panoramas';

/** A node that makes the film go on: after the picked clip, or after the whole film. */
export function addExtendLauncher({
  nodeId,
  videoUrl,
  clipUrl,
  start = 0,
  end = 0,
}: {
  nodeId: string;
  videoUrl?: string;
  clipUrl?: string;
  start?: number;
  end?: number;
}) {
  const source = contentNode(nodeId)?.data;
  const clip =
    videoUrl && clipUrl
      ? { sourceVideo: videoUrl, sourceNodeId: nodeId, sourceName: source?.name, clipUrl, start, end }
      : undefined;
  noteLastAdded(addBesideSource(nodeId, createVideoExtendNodeData(source, clip), { feature: '视频延长' }));
}

export function addReshootLauncher(nodeId: string, videoUrl: string) {
  const data = {
    ...createConfigNodeData('VIDEO', { workbenchTaskType: 'VIDEO_EDIT' }),
    reshootSourceVideo: videoUrl,
    reshootSourceNodeId: nodeId,
  };
  if (videoUrl) noteLastAdded(addBesideSource(nodeId, data, { feature: '视频重拍' }));
}

export function addReversedVideo(nodeId: string) {
  const node = contentNode(nodeId);
  const reversed = node && commandNeighbours.promptReverse?.readVideo(node, openDocument.nodes);
  if (!reversed) return;
  if ('error' in reversed) return toast.error(reversed.error);
  const { prompt, model, durationSeconds, aspectRatio, keyframeIds, warning } = reversed;
  const data = {
    ...createConfigNodeData('VIDEO'),
    originalPrompt: prompt,
    workbenchModel: model,
    seedConfigDuration: durationSeconds,
    ...(aspectRatio && { seedConfigAspectRatio: aspectRatio }),
  };
  if (addBesideSource(nodeId, data, { feature: '反推生视频', fedBy: keyframeIds }) && warning)
    toast.warning(warning);
}

export function fillConsole(nodeId: string) {
  const node = contentNode(nodeId);
  const error = node && commandNeighbours.promptReverse?.sendReverseResultToVideo(node, openDocument.nodes);
  if (error) toast.error(error);
}

function addChatAnswer({
  text,
  prompt,
  sourceNodeIds = [],
  origin,
}: WindowEvents['orvex_chat_send_to_canvas']) {
  const answer = [text, prompt].find(isUsableText);
  if (!answer) return;
  const sourceIds = sourceNodeIds.filter(contentNode);
  const autoName = autoNameFrom('AI对话', contentNode(sourceIds[0]));
  const id = onNodeDrop(
    'UNIVERSAL',
    placeInView({ anchorId: sourceIds[0], block: newNodeSize }),
    {
      mode: 'TEXT',
      prompt: expandCapsules(answer),
      status: 'success',
      autoName,
      ...(origin === 'ai' && { textOrigin: 'ai' }),
    },
    sourceIds,
  );
  if (id) requestNodeFocus(id);
}

/** Makes the nodes that other parts of the studio ask for. Answers how to stop. */
export function startNodeRequests(): () => void {
  return onWindowEvents({
    orvex_regenerate_panorama: regeneratePanorama,
    orvex_chat_send_to_canvas: addChatAnswer,
  });
}
