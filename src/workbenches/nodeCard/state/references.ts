import { connectEdge, disconnectEdge } from '@/canvas/model/commands/edges';
import { isAutoNumberName } from '@/canvas/model/mentions/assetName';
import type { CanvasNodeData } from '@/canvas/model/records';
import type { PickerAsset } from '@/canvas/view/mentions/records';
import { exitReferencePick, referencePickStore } from '@/canvas/view/modes/referencePick';
import { removePromptTokens } from '@/console/prompt/text/edits';
import { slotsOf } from '@/console/references/selection/limits';
import { type MentionToken, tokenizePromptMentions } from '@/generation/prompt/workbenchMentions';
import { toast } from '@/kit/dialogs/toast';
import type { CardState } from '../records';
import type { Card } from './card';
import { kindsTakenBy } from './readCardNode';
import { taskTypeWithImage } from './taskType';

type Mentionable = Pick<CardState, 'assetRefs' | 'mentionItems'>;

export const disconnect = ({ nodeId }: Card, sourceNodeId: string) => disconnectEdge(sourceNodeId, nodeId);
export const connect = ({ nodeId }: Card, sourceNodeId: string) => connectEdge(sourceNodeId, nodeId);

/** The card's undo takes them back, and not the canvas's. */
export const keepOwnReferences = (card: Card, references: Pick<CanvasNodeData, 'cardAssets' | 'cardCrops'>) =>
  card.patchNode(references, { recordHistory: false });

/** A connected reference answers to its name and to its number. */
const mentionCandidates = ({ assetRefs, mentionItems }: Mentionable) => [
  ...assetRefs,
  ...mentionItems.flatMap(({ id, name, displayName }) => [
    { assetId: id, displayName: name },
    { assetId: id, displayName },
  ]),
];

export const tokenizeCardPrompt = (prompt: string, sources: Mentionable): MentionToken[] =>
  tokenizePromptMentions(prompt, mentionCandidates(sources));

/** Why the card takes no picture now; nothing when it does. */
export function imageBlockReason(card: CardState): string | undefined {
  const { model, mode } = card;
  if (!model) return undefined;
  if (!kindsTakenBy(model).image) return `「${model.name}」不支持图片参考，请先更换模型`;
  const hasSlot = [card.taskType, taskTypeWithImage(card)].some(
    taskType => slotsOf(taskType, model.id).image > 0,
  );
  return hasSlot || mode === 'AUDIO' ? undefined : '当前功能不消费参考图，请先切换到需要参考图的功能';
}

/** Mentions are plain text, so no two references may share a name. */
function freeName(asset: PickerAsset, sources: Mentionable): string {
  const wanted = asset.name.replace(/[@＠\r\n]/g, '').trim() || '资产图片';
  const taken = new Set(mentionCandidates(sources).map(({ displayName }) => displayName));
  let name = wanted;
  for (let copy = 2; taken.has(name) || isAutoNumberName(name); copy++) name = `${wanted}_${copy}`;
  return name;
}

/** Makes a library image a reference, and answers the name to mention it by. Nothing when it is refused, with a toast. */
export function admitLibraryImage(card: Card, asset: PickerAsset): string | undefined {
  const state = card.store.getState();
  const known = state.assetRefs.find(({ assetId }) => assetId === asset.id);
  if (known) return known.displayName;
  const reason = imageBlockReason(state);
  if (reason) return void toast.warning(reason);
  const [count, max] = [state.counts.image, slotsOf(taskTypeWithImage(state), state.model?.id ?? '').image];
  if (count >= max)
    return void toast.warning(`当前功能最多 ${max} 张参考图，已有 ${count} 张，无法再添加`, {
      position: 'center',
    });
  const displayName = freeName(asset, state);
  const added = { assetId: asset.id, imageUrl: asset.url ?? '', displayName };
  keepOwnReferences(card, { cardAssets: [...state.assetRefs, added] });
  return displayName;
}

export function removeFocusCrop(card: Card, cropId: string): void {
  const { focusCrops } = card.store.getState();
  const sourceNodeId = focusCrops.find(({ id }) => id === cropId)?.sourceNodeId;
  card.change({}, () => {
    if (sourceNodeId) disconnect(card, sourceNodeId);
    keepOwnReferences(card, { cardCrops: focusCrops.filter(({ id }) => id !== cropId) });
  });
}

export function endPicking({ nodeId }: Card): void {
  if (referencePickStore.getState().targetNodeId === nodeId) exitReferencePick();
}

function dropUnmentioned(card: Card): void {
  const state = card.store.getState();
  const mentioned = new Set(tokenizeCardPrompt(state.prompt, state).map(token => token.mentionAssetId));
  const kept = state.assetRefs.filter(({ assetId }) => mentioned.has(assetId));
  if (kept.length < state.assetRefs.length) keepOwnReferences(card, { cardAssets: kept });
}

function dropMentions(card: Card, known: Mentionable): void {
  const { prompt, manualTaskType } = card.store.getState();
  const mentions = tokenizeCardPrompt(prompt, known).filter(token => token.isMention);
  endPicking(card);
  card.change({ prompt: removePromptTokens(prompt, mentions).value, manualTaskType }, () =>
    keepOwnReferences(card, { cardAssets: [], cardCrops: [] }),
  );
}

/** Library images last while the prompt mentions them, and mentions while the task takes references. */
export function followMentions(card: Card): () => void {
  dropUnmentioned(card);
  return card.store.subscribe((now, before) => {
    if (before.mentionsEnabled && !now.mentionsEnabled) dropMentions(card, before);
    else if (now.prompt !== before.prompt) dropUnmentioned(card);
  });
}
