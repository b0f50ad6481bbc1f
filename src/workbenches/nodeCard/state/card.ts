import { createStore, type StoreApi } from 'zustand';
import { hasNodeContent } from '@/canvas/model/nodeContent';
import { clearedSeeds, seedParameters } from '@/canvas/model/nodeParameters';
import { openDocument } from '@/canvas/model/openDocument';
import { isEqual } from '@/canvas/model/plainValues';
import { type CanvasNodeData, isContent } from '@/canvas/model/records';
import { useConsoleOptionSources } from '@/console/options/sources/optionSources';
import { areAssetMentionsAllowed } from '@/console/references/selection/limits';
import { useCandidates } from '@/console/references/store';
import { subscribeModelVisibility } from '@/generation/catalogue/groups/visibility';
import { keepSettings } from '@/generation/plan/nodeSettings';
import { planRun } from '@/generation/plan/planRun';
import { bindMentions, wishOfNode } from '@/generation/plan/wishOfNode';
import { patchNode as changeNode } from '@/projects/nodePatches';
import type { CardState } from '../records';
import { imageBlockReasonOf } from './references';

/** The generation card of one node, without its view. */
export interface Card {
  nodeId: string;
  store: StoreApi<CardState>;
  /** The node's data; empty once it is gone. */
  data(): CanvasNodeData;
  /** An undo step, unless said otherwise. */
  patchNode(patch: CanvasNodeData, options?: { recordHistory: boolean }): void;
  /** The typed prompt, which reaches the node a moment after the typing. */
  type(prompt: string): void;
  /** Several changes of the node and its references that are seen together. */
  change(write: () => void): void;
  /** Writes the typed prompt into the node now. */
  commitPrompt(): void;
  /** Follows the node and its references. Answers how to stop. */
  start(): () => void;
}

const commitMs = 300;

/** By node id: the cards on the screen, with what was typed a moment ago. */
const shownCards = new Map<string, Card>();

/** The card of a node as the user sees it, or would. */
export const cardOf = (nodeId: string): Card => shownCards.get(nodeId) ?? createCard(nodeId);

export function createCard(nodeId: string): Card {
  function data(): CanvasNodeData {
    const node = openDocument.node(nodeId);
    return node && isContent(node) ? node.data : {};
  }

  /** With another prompt than the node's, where one is given. */
  function read(draftPrompt = data().draftPrompt): CardState {
    const node = wishOfNode(nodeId, { ...data(), draftPrompt }, openDocument);
    const tabLocked = node.pinnedTaskType === undefined && data().pickedTask?.isLocked === true;
    const mentionsEnabled = areAssetMentionsAllowed({ ...node, tabLocked });
    return {
      ...node,
      tabLocked,
      mentionsEnabled,
      imageBlockReason: imageBlockReasonOf(data(), node),
      plan: planRun(node, openDocument.nodes),
    };
  }

  function patchNode(patch: CanvasNodeData, { recordHistory } = { recordHistory: true }) {
    if (openDocument.node(nodeId)) changeNode(nodeId, { data: patch, recordHistory });
  }

  let commitTimer: ReturnType<typeof setTimeout> | undefined;
  let isWriting = false;
  const store = createStore<CardState>(() => read());
  /** What was typed, and how that stands in the node once it is there: mentions are bound to what they mean. */
  let typed: { text: string; stored?: string } | undefined;

  function commitPrompt() {
    clearTimeout(commitTimer);
    if (!typed || typed.stored !== undefined) return;
    const state = store.getState();
    const { model, ownAssets, mentionItems, assetRefs } = state;
    // A node that has run keeps the words of its run, also while that goes on or when it has failed.
    const hasRun = hasNodeContent(data()) || (!data().configNode && data().apiModel);
    typed.stored = bindMentions(typed.text, mentionItems, assetRefs);
    patchNode({
      [hasRun ? 'draftPrompt' : 'originalPrompt']: typed.stored,
      mentionedNodes: undefined,
      cardAssets: ownAssets,
      // From its first words on, no other run changes what the node will be made with.
      ...(model && !data().workbenchParams && keepSettings(data(), state)),
    });
  }

  function settle() {
    if (isWriting || !openDocument.node(nodeId)) return;
    let now = read(typed?.text);
    // What is typed means the references as they were: it is stored before they change their names.
    if (typed && !isEqual(now.mentionItems, store.getState().mentionItems)) {
      isWriting = true;
      commitPrompt();
      isWriting = false;
    }
    if (typed?.stored !== undefined) {
      now = read();
      // An undo on the canvas, another editor, a run or another name has changed the prompt.
      if (now.words !== typed.stored) typed = undefined;
    }
    // A field that says the same keeps its identity: the progress of a run draws nothing here.
    const before = store.getState();
    const fields = Object.entries({ ...now, words: typed?.text ?? now.words });
    const changed = fields.filter(([field, value]) => !isEqual(value, before[field as keyof CardState]));
    if (changed.length > 0) store.setState(Object.fromEntries(changed));
  }

  function change(write: () => void) {
    isWriting = true;
    try {
      write();
    } finally {
      isWriting = false;
    }
    settle();
  }

  function type(text: string) {
    typed = { text };
    settle();
    clearTimeout(commitTimer);
    commitTimer = setTimeout(commitPrompt, commitMs);
  }

  /** What a node was seeded with becomes the user's choice, once. */
  function takeSeed() {
    const state = store.getState();
    if (!state.model || Object.keys(seedParameters(data())).length === 0) return;
    patchNode({ ...clearedSeeds, ...keepSettings(data(), state) }, { recordHistory: false });
  }

  function start() {
    shownCards.set(nodeId, card);
    const stops = [
      () => shownCards.delete(nodeId),
      openDocument.subscribe('nodes', settle),
      openDocument.subscribe('connections', settle),
      subscribeModelVisibility(settle),
      useConsoleOptionSources.subscribe(settle),
      useCandidates.subscribe((now, before) => now.libraryAssets !== before.libraryAssets && settle()),
      commitPrompt,
    ];
    takeSeed();
    settle();
    return () => {
      for (const stop of stops) stop();
    };
  }

  const card = { nodeId, store, data, patchNode, type, change, commitPrompt, start };
  return card;
}
