import type { UndoAvailability } from '@/canvas/model/events';
import { type BurstHistory, startBurstHistory, type UndoStacks } from '@/canvas/model/history/burstHistory';
import { listenToUndoKeys } from '@/canvas/model/history/undoKeys';
import { registerNodeCache } from '@/canvas/model/nodeCaches';
import type { CardState, WorkbenchSnapshot } from '../records';
import type { Card } from './card';
import { choicesPatch, ownSettings, settingsPatch } from './nodeSettings';
import { connect, disconnect, keepOwnReferences } from './references';

/** By node id: a card that is opened again can still undo. */
const undoStacks = new Map<string, UndoStacks<WorkbenchSnapshot>>();

registerNodeCache({
  clear(nodeIds) {
    for (const id of nodeIds) undoStacks.delete(id);
  },
  clearAll: () => undoStacks.clear(),
});

function snapshotOf(state: CardState): WorkbenchSnapshot {
  const { prompt, activeQuickFunctionId, videoMovementShot, manualTaskType, taskTypeLocked } = state;
  const { config, choices, assetRefs, focusCrops, incomingSources } = state;
  return {
    prompt,
    activeQuickFunctionId,
    videoMovementShot,
    manualTaskType,
    taskTypeLocked,
    config,
    choices,
    assetRefs,
    focusCrops,
    incomingSources,
    apiModel: state.model?.id,
  };
}

/** Their order comes back too: the prompt counts the references by it. */
function restoreSources(card: Card, wanted: readonly string[]): void {
  const present = card.store.getState().incomingSources;
  const kept: string[] = [];
  for (const id of present) {
    if (id === wanted[kept.length]) kept.push(id);
    else disconnect(card, id);
  }
  for (const id of wanted.slice(kept.length)) connect(card, id);
}

function applySnapshot(card: Card, snapshot: WorkbenchSnapshot): void {
  const { apiModel, choices, assetRefs, focusCrops, incomingSources, ...edits } = snapshot;
  card.change(edits, () => {
    const settings = settingsPatch(apiModel, ownSettings(edits.config, card.store.getState().mode));
    card.patchNode({ workbenchModel: apiModel, ...choicesPatch(choices), ...settings });
    keepOwnReferences(card, { cardAssets: assetRefs, cardCrops: focusCrops });
    restoreSources(card, incomingSources);
  });
  card.commitPrompt();
}

export type CardHistory = Pick<BurstHistory, 'undo' | 'redo' | 'stop'>;

/** Records all that the user sets in a card, for its buttons and for the keys inside it. */
export function startCardHistory(
  card: Card,
  onAvailability: (availability: UndoAvailability) => void,
): CardHistory {
  const stacks = undoStacks.get(card.nodeId) ?? { past: [], future: [] };
  undoStacks.set(card.nodeId, stacks);
  const history = startBurstHistory({
    read: () => snapshotOf(card.store.getState()),
    apply: snapshot => applySnapshot(card, snapshot),
    stacks,
    onAvailability,
  });
  onAvailability({ canUndo: history.canUndo, canRedo: history.canRedo });
  const stops = [
    card.store.subscribe(history.notice),
    listenToUndoKeys('[data-workbench-history-root]', history),
    history.stop,
  ];
  return {
    undo: history.undo,
    redo: history.redo,
    stop() {
      for (const stop of stops) stop();
    },
  };
}
