import { readablePromptText } from '@/canvas/model/mentions/parseMentions';
import { sendWindowEvent } from '@/common/windowEvents';
import { rememberLastModel } from '@/console/model/modelState';
import { replaceMovementText } from '@/console/movement/movementRules';
import { noChoices, type OptionChoices } from '@/console/options/records';
import { areAssetMentionsAllowed } from '@/console/references/selection/limits';
import { type CatalogModel, getCatalogModel } from '@/generation/catalogue/modelCatalog';
import { defaultGenerationConfig } from '@/generation/catalogue/settings/buildGenerationConfig';
import type { ConfigUpdate } from '@/generation/catalogue/settings/generationConfigStore';
import { getDefaultGenerationParams } from '@/generation/catalogue/settings/resolveModelParams';
import { shotMovementText } from '@/generation/shots/movementText';
import { toast } from '@/kit/dialogs/toast';
import type { TaskType } from '@/models/contract/taskTypes';
import type { CardState } from '../records';
import type { Card } from './card';
import { changedSettings, choicesPatch, chosenSettings, ownSettings, settingsPatch } from './nodeSettings';
import { countAll, kindsTakenBy } from './readCardNode';
import { disconnect } from './references';
import { taskChoiceOf } from './taskType';

export const registerInteraction = (): void => sendWindowEvent('orvex_workbench_interact');

/** A card's mentions are plain text. The hidden marks of words pasted from the console would reach the model. */
export const typePrompt = (card: Card, text: string): void =>
  card.change({ prompt: readablePromptText(text) });

const units = { image: '张图片', video: '个视频', audio: '个音频' } as const;

function warnOfIgnoredMedia(state: CardState, model: CatalogModel): void {
  const [counts, takes] = [countAll(state), kindsTakenBy(model)];
  const parts = (['image', 'video', 'audio'] as const)
    .filter(kind => counts[kind] > 0 && !takes[kind])
    .map(kind => `${counts[kind]} ${units[kind]}`);
  if (parts.length > 0)
    toast.warning(`「${model.name}」不支持已连接的 ${parts.join('、')}参考，运行时将被忽略`);
}

export function changeModel(card: Card, modelId: string): void {
  const model = getCatalogModel(modelId);
  if (!model) return;
  registerInteraction();
  rememberLastModel(model.mode, model.id);
  warnOfIgnoredMedia(card.store.getState(), model);
  card.patchNode({ workbenchModel: model.id });
}

/** A task that takes no references lets go of the connected media. Texts stay. */
export function pickTaskType(card: Card, manualTaskType: TaskType): void {
  const state = card.store.getState();
  const { refs, focusCrops, mode, pinnedTaskType } = state;
  if (pinnedTaskType) return;
  registerInteraction();
  const takesReferences =
    mode === 'AUDIO' ||
    manualTaskType === 'LIP_SYNC' ||
    areAssetMentionsAllowed(taskChoiceOf({ ...state, taskType: manualTaskType }));
  const sourceIds = [
    ...refs.references.map(({ nodeId }) => nodeId),
    ...focusCrops.map(({ sourceNodeId }) => sourceNodeId),
    ...refs.refVideoNodeIds,
    ...refs.refAudioNodeIds,
  ];
  card.change({ manualTaskType }, () => {
    for (const id of takesReferences ? [] : sourceIds) if (id) disconnect(card, id);
  });
}

export function toggleTaskTypeLock(card: Card): void {
  const { taskTypeLocked, taskType } = card.store.getState();
  card.change(
    taskTypeLocked ? { taskTypeLocked: false } : { taskTypeLocked: true, manualTaskType: taskType },
  );
}

/** A change of the parameters by the user. The node keeps its share of it. */
export function setParameters(card: Card, update: ConfigUpdate): void {
  const { config: before, model, mode } = card.store.getState();
  if (!model) return;
  card.change({}, () => {
    card.configs.update(update);
    const changed = changedSettings(before, card.configs.config(), mode);
    if (Object.keys(changed).length === 0) return;
    // With the model, or the choice would be lost when another one becomes the first of the list.
    const chosen = { ...chosenSettings(card.data(), model.id, mode), ...changed };
    card.patchNode({ workbenchModel: model.id, ...settingsPatch(model.id, chosen) });
  });
}

export function setChoices(card: Card, change: Partial<OptionChoices>): void {
  card.patchNode(choicesPatch({ ...card.store.getState().choices, ...change }));
}

/** Options, model and parameters go back to their start. The typed words, the references and the lock stay. */
export function resetCard(card: Card): void {
  const { models, mode, prompt, videoMovementShot, taskTypeLocked } = card.store.getState();
  const modelId = models[0]?.id;
  const config = { ...defaultGenerationConfig, ...getDefaultGenerationParams(modelId ?? '', mode) };
  // The designer has written its text into the prompt.
  const movement = shotMovementText(videoMovementShot);
  const edits = {
    config,
    activeQuickFunctionId: null,
    videoMovementShot: null,
    ...(!taskTypeLocked && { manualTaskType: null }),
    ...(movement && prompt.includes(movement) && { prompt: replaceMovementText(prompt, movement, '') }),
  };
  card.change(edits, () =>
    card.patchNode({
      ...choicesPatch(noChoices),
      workbenchModel: modelId,
      ...settingsPatch(modelId, ownSettings(config, mode)),
    }),
  );
  registerInteraction();
  toast.success('已重置本节点配置');
}
