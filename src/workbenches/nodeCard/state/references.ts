import type { CanvasNodeData } from '@/canvas/model/records';
import { removeSource } from '@/canvas/view/flow/grouping/feeding';
import type { PickerAsset } from '@/canvas/view/mentions/records';
import { exitReferencePick, referencePickStore } from '@/canvas/view/modes/referencePick';
import { type PromptToken, tokenizePrompt } from '@/console/prompt/text/tokens';
import { slotsOf } from '@/console/references/selection/limits';
import { taskOfNode } from '@/generation/plan/taskOfNode';
import type { NodeWish } from '@/generation/plan/wishOfNode';
import { isFromWordsAlone } from '@/generation/rules/inferTaskType';
import { getModelAcceptedKinds } from '@/generation/rules/referenceLimits';
import { toast } from '@/kit/dialogs/toast';
import type { TaskType } from '@/models/contract/taskTypes';
import type { CardState } from '../records';
import type { Card } from './card';

export const disconnect = ({ nodeId }: Card, sourceNodeId: string) => removeSource(sourceNodeId, nodeId);

/**
 * Splits the prompt into texts and mentions, by the references that the run will send. A mention of another picture is
 * marked as such.
 */
export function tokenizeCardPrompt(
  card: Pick<CardState, 'words' | 'taskType' | 'library' | 'mentionItems' | 'mentionedAssets'>,
): PromptToken[] {
  const sendsNothing = isFromWordsAlone(card.taskType);
  return tokenizePrompt({
    prompt: card.words,
    mentionableAssets: sendsNothing ? [] : card.library.filter(({ type }) => type !== 'text'),
    canvasMentionItems: sendsNothing ? [] : card.mentionItems,
    mentionedAssets: sendsNothing ? [] : card.mentionedAssets,
  });
}

/** The task that one more image would lead to. */
const taskTypeWithImage = (data: CanvasNodeData, { model, mode, counts }: NodeWish): TaskType | null =>
  taskOfNode(data, model, mode, { ...counts, image: counts.image + 1 });

/** Why no picture can be added now; nothing when one can. */
export function imageBlockReasonOf(data: CanvasNodeData, node: NodeWish): string | undefined {
  const { model, mode, taskType } = node;
  if (!model) return undefined;
  if (!getModelAcceptedKinds(model).image) return `「${model.name}」不支持图片参考，请先更换模型`;
  const hasSlot = [taskType, taskTypeWithImage(data, node)].some(task => slotsOf(task, model.id).image > 0);
  return hasSlot || mode === 'AUDIO' ? undefined : '当前功能不使用参考图，请先切换到需要参考图的功能';
}

/** Whether a library image can be mentioned. When it can't, a toast says why. */
export function admitLibraryImage(card: Card, asset: PickerAsset): boolean {
  const state = card.store.getState();
  const { ownAssets, counts, model } = state;
  if (ownAssets.some(({ assetId }) => assetId === asset.id)) return true;
  const max = slotsOf(taskTypeWithImage(card.data(), state), model?.id ?? '').image;
  const reason =
    state.imageBlockReason ??
    (counts.image >= max ? `当前功能最多 ${max} 张参考图，已有 ${counts.image} 张，无法再添加` : undefined);
  if (reason) toast.warning(reason, { position: 'center' });
  return !reason;
}

/** Removes a focus crop. This is a step of the card's own history, not of the canvas's. */
export function removeFocusCrop(card: Card, cropId: string): void {
  const { focusCrops } = card.store.getState();
  const sourceNodeId = focusCrops.find(({ id }) => id === cropId)?.sourceNodeId;
  card.change(() => {
    if (sourceNodeId) disconnect(card, sourceNodeId);
    card.patchNode({ cardCrops: focusCrops.filter(({ id }) => id !== cropId) }, { recordHistory: false });
  });
}

export function endPicking({ nodeId }: Card): void {
  if (referencePickStore.getState().targetNodeId === nodeId) exitReferencePick();
}
