import type { CanvasNode, CanvasNodeData } from '@/canvas/model/records';
import { mediaKindLabels } from '@/common/mediaTypes';
import { isUsableText } from '@/common/texts';
import type { TaskType } from '@/models/contract/taskTypes';
import { getNodeAcceptedKinds, isGenerationNode, modelsOfNode } from './nodeModels';
import { type AcceptedKinds, getReferenceLimits, kindsWithin } from './referenceLimits';

/** The media of the task that the user has locked in a node's card; nothing where the references choose it. */
export function lockedKindsOf(data: CanvasNodeData): AcceptedKinds | undefined {
  const { pickedTask } = data;
  const { model, mode } = modelsOfNode(data);
  // Sounds and lip-sync have no slots: they work on what is connected itself.
  const hasSlots = mode !== 'AUDIO' && pickedTask?.taskType !== 'LIP_SYNC';
  return pickedTask?.isLocked && model && hasSlots
    ? kindsWithin(getReferenceLimits(pickedTask.taskType as TaskType, model))
    : undefined;
}

export interface ReferenceAcceptance {
  allowed: boolean;
  reason?: string;
  blockedByLock?: true;
}

function mediaKindOf({
  video,
  audio,
  image,
  images,
  comicPages,
}: CanvasNodeData): keyof AcceptedKinds | undefined {
  if (video) return 'video';
  if (audio) return 'audio';
  return [image, images, comicPages].flat().some(isUsableText) ? 'image' : undefined;
}

/** Whether a connection may be made. Texts and empty nodes go anywhere. */
export function checkReferenceAccepted(
  source: Pick<CanvasNode, 'data'> | undefined,
  target: Pick<CanvasNode, 'data'> | undefined,
): ReferenceAcceptance {
  const kind = source && mediaKindOf(source.data);
  if (!kind || !target) return { allowed: true };
  const label = mediaKindLabels[kind];
  if (lockedKindsOf(target.data)?.[kind] === false) {
    return { allowed: false, blockedByLock: true, reason: `已锁定当前功能，不接受${label}参考，请先解锁` };
  }
  if (!isGenerationNode(target.data)) return { allowed: true };
  const { kinds, modelName } = getNodeAcceptedKinds(target.data);
  if (kinds[kind]) return { allowed: true };
  const reason = modelName
    ? `「${modelName}」不支持${label}参考，请先在该节点更换生成通道`
    : `当前生成通道不支持${label}参考`;
  return { allowed: false, reason };
}
