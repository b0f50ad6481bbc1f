import { createStore, type StoreApi } from 'zustand';
import { registerNodeCache } from '@/canvas/model/nodeCaches';
import { hasNodeContent } from '@/canvas/model/nodeContent';
import { clearedSeeds, seedParameters } from '@/canvas/model/nodeParameters';
import { openDocument } from '@/canvas/model/openDocument';
import { isEqual } from '@/canvas/model/plainValues';
import { type CanvasNodeData, isContent } from '@/canvas/model/records';
import { useConsoleOptionSources } from '@/console/options/sources/optionSources';
import { clearStaleChoices } from '@/console/options/sources/staleChoices';
import {
  areAssetMentionsAllowed,
  readsSelectionItself,
  slotsOf,
} from '@/console/references/selection/limits';
import { subscribeModelVisibility } from '@/generation/catalogue/groups/visibility';
import {
  createGenerationConfigStore,
  type GenerationConfigStore,
} from '@/generation/catalogue/settings/generationConfigStore';
import { mentionedNodesOf } from '@/generation/prompt/mentionedNodes';
import { workbenchTaskTypeLocks } from '@/generation/rules/referenceAcceptance';
import type { GenerationConfig } from '@/models/contract/generationConfig';
import { patchNode as changeNode } from '@/projects/nodePatches';
import type { CardEdits, CardNode, CardState } from '../records';
import { chosenSettings, nodeOverrides, settingsPatch } from './nodeSettings';
import { cardPromptOf, kindsTakenBy, readCardNode } from './readCardNode';
import { effectiveTaskType, followReferences, initialManualTaskType, taskChoiceOf } from './taskType';

/** A task type or settings that are given hold over what would follow from the references and the model. */
type CardChange = Partial<CardEdits> & { config?: GenerationConfig };

/** The generation card of one node, without its view. */
export interface Card {
  nodeId: string;
  store: StoreApi<CardState>;
  configs: GenerationConfigStore;
  /** The node's data; empty once it is gone. */
  data(): CanvasNodeData;
  /** An undo step, unless said otherwise. */
  patchNode(patch: CanvasNodeData, options?: { recordHistory: boolean }): void;
  /** One step: what `write` does to the node and its references is seen only together with `change`. */
  change(change: CardChange, write?: () => void): void;
  /** Writes the typed prompt into the node now. */
  commitPrompt(): void;
  /** Follows the node and its references. Answers how to stop. */
  start(): () => void;
}

const commitMs = 300;

function withTask(card: CardNode & CardEdits) {
  const taskType = effectiveTaskType(card);
  return { ...card, taskType, mentionsEnabled: areAssetMentionsAllowed(taskChoiceOf({ ...card, taskType })) };
}

const selectionOf = ({ model, mode, taskType }: Omit<CardState, 'config'>) => ({
  selectedModelId: model?.id ?? '',
  activeMode: mode,
  activeTaskType: taskType,
});

registerNodeCache({
  clear(nodeIds) {
    for (const id of nodeIds) workbenchTaskTypeLocks.delete(id);
  },
  clearAll: () => workbenchTaskTypeLocks.clear(),
});

/** By node id: the cards on the screen, with what only they know of the next run. */
const shownCards = new Map<string, Card>();

/** The card of a node as the user sees it, or would. */
export const cardOf = (nodeId: string): Card => shownCards.get(nodeId) ?? createCard(nodeId);

/** The canvas refuses connections that a locked task has no use for, also when the card has closed. */
function publishLock(nodeId: string, state: CardState): void {
  const { taskTypeLocked, taskType, model } = state;
  if (!taskTypeLocked || !taskType || !model) return void workbenchTaskTypeLocks.delete(nodeId);
  const { image, video, audio } = slotsOf(taskType, model.id);
  const kinds = readsSelectionItself(taskChoiceOf(state))
    ? kindsTakenBy(model)
    : { image: image > 0, video: video > 0, audio: audio > 0 };
  workbenchTaskTypeLocks.set(nodeId, { taskType, kinds });
}

export function createCard(nodeId: string): Card {
  function data(): CanvasNodeData {
    const node = openDocument.node(nodeId);
    return node && isContent(node) ? node.data : {};
  }

  function readNode(): CardNode {
    const { nodes, connections } = openDocument;
    const read = readCardNode({ nodeId, data: data(), nodes, connections });
    const cleared = clearStaleChoices(read.choices, useConsoleOptionSources.getState());
    return { ...read, choices: { ...read.choices, ...cleared } };
  }

  function patchNode(patch: CanvasNodeData, { recordHistory } = { recordHistory: true }) {
    if (openDocument.node(nodeId)) changeNode(nodeId, { data: patch, recordHistory });
  }

  let commitTimer: ReturnType<typeof setTimeout> | undefined;
  let runStartedAt = data().loadingStartedAt;
  let isWriting = false;

  const [opened, lock] = [readNode(), workbenchTaskTypeLocks.get(nodeId)];
  let committedPrompt = cardPromptOf(data(), opened.mentionItems);
  const first = withTask({
    ...opened,
    prompt: committedPrompt,
    activeQuickFunctionId: null,
    videoMovementShot: null,
    manualTaskType: lock?.taskType ?? initialManualTaskType(data(), opened),
    taskTypeLocked: lock !== undefined,
  });
  const overridesFor = (modelId: string) => nodeOverrides(data(), modelId, opened.mode);
  const configs = createGenerationConfigStore(selectionOf(first), overridesFor);
  const store = createStore<CardState>(() => ({ ...first, config: configs.config() }));

  function commitPrompt() {
    clearTimeout(commitTimer);
    const { prompt, mentionItems } = store.getState();
    if (prompt === committedPrompt) return;
    committedPrompt = prompt;
    const mentionedNodes = mentionedNodesOf(prompt, mentionItems);
    // A node that has run keeps the words of its run, also while that goes on or when it has failed.
    const hasRun = hasNodeContent(data()) || (!data().configNode && data().apiModel);
    patchNode({ [hasRun ? 'draftPrompt' : 'originalPrompt']: prompt, mentionedNodes });
  }

  /** What is typed mentions the references as they were: it is stored before they change their names. */
  function commitBefore({ mentionItems }: CardNode) {
    if (isEqual(mentionItems, store.getState().mentionItems)) return;
    isWriting = true;
    commitPrompt();
    isWriting = false;
  }

  /**
   * An undo on the canvas, another editor, a run or a change of the references has changed the node's prompt. What is being
   * typed comes after that.
   */
  function takeOutsidePrompt({ mentionItems }: CardNode): CardChange {
    const prompt = cardPromptOf(data(), mentionItems);
    const isTyping = store.getState().prompt !== committedPrompt;
    if (prompt === committedPrompt) return {};
    committedPrompt = prompt;
    return isTyping ? {} : { prompt };
  }

  function settle({ config, ...edits }: CardChange = {}) {
    if (isWriting || !openDocument.node(nodeId)) return;
    const [before, read] = [store.getState(), readNode()];
    commitBefore(read);
    const wanted = { ...before, ...read, ...takeOutsidePrompt(read), ...edits };
    const manualTaskType =
      'manualTaskType' in edits ? wanted.manualTaskType : followReferences(before, wanted);
    const now = withTask({ ...wanted, manualTaskType });
    configs.select(selectionOf(now), config);

    const { loadingStartedAt } = data();
    if (loadingStartedAt && loadingStartedAt !== runStartedAt && now.model)
      configs.applyNodeOverrides(overridesFor(now.model.id));
    runStartedAt = loadingStartedAt;

    // What says the same keeps its identity: the progress of a run draws nothing here.
    const fields = Object.entries({ ...now, config: configs.config() });
    const changed = fields.filter(([field, value]) => !isEqual(value, before[field as keyof CardState]));
    if (changed.length > 0) store.setState(Object.fromEntries(changed));
  }

  function change(cardChange: CardChange, write?: () => void) {
    isWriting = true;
    try {
      write?.();
    } finally {
      isWriting = false;
    }
    settle(cardChange);
    if (cardChange.prompt === undefined) return;
    clearTimeout(commitTimer);
    commitTimer = setTimeout(commitPrompt, commitMs);
  }

  /** What a node was seeded with becomes the user's choice, once. */
  function takeSeed() {
    const { model, mode } = store.getState();
    if (!model || Object.keys(seedParameters(data())).length === 0) return;
    patchNode(
      { ...clearedSeeds, ...settingsPatch(model.id, chosenSettings(data(), model.id, mode)) },
      { recordHistory: false },
    );
  }

  function start() {
    const follow = () => settle();
    shownCards.set(nodeId, card);
    const stops = [
      () => shownCards.delete(nodeId),
      openDocument.subscribe('nodes', follow),
      openDocument.subscribe('connections', follow),
      subscribeModelVisibility(follow),
      useConsoleOptionSources.subscribe(follow),
      store.subscribe(state => publishLock(nodeId, state)),
      commitPrompt,
    ];
    takeSeed();
    settle();
    return () => {
      for (const stop of stops) stop();
    };
  }

  const card = { nodeId, store, configs, data, patchNode, change, commitPrompt, start };
  return card;
}
