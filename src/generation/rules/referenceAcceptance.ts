import { isUsableText } from '@/canvas/model/nodeContent';
import type { CanvasNode, CanvasNodeData } from '@/canvas/model/records';
import { mediaKindLabels } from '@/common/mediaTypes';
import type { TaskType } from '@/models/contract/taskTypes';
import { getNodeAcceptedKinds, isGenerationNode } from './nodeModels';
import type { AcceptedKinds } from './referenceLimits';

/** The task types that the user has locked in nodes' cards, by node id. The cards fill it. */
export const workbenchTaskTypeLocks = new Map<string, { taskType: TaskType; kinds: AcceptedKinds }>();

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
  target: Pick<CanvasNode, 'id' | 'data'> | undefined,
): ReferenceAcceptance {
  const kind = source && mediaKindOf(source.data);
  if (!kind || !target) return { allowed: true };
  const label = mediaKindLabels[kind];
  if (workbenchTaskTypeLocks.get(target.id)?.kinds[kind] === false) {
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
