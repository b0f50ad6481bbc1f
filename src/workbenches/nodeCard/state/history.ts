import type { UndoAvailability } from '@/canvas/model/events';
import { type BurstHistory, startBurstHistory, type UndoStacks } from '@/canvas/model/history/burstHistory';
import { listenToUndoKeys } from '@/canvas/model/history/undoKeys';
import { registerNodeCache } from '@/canvas/model/nodeCaches';
import type { CanvasNodeData } from '@/canvas/model/records';
import type { WorkbenchSnapshot } from '../records';
import type { Card } from './card';
import { connect, disconnect } from './references';

/** By node id: a card that is opened again can still undo. */
const undoStacks = new Map<string, UndoStacks<WorkbenchSnapshot>>();

registerNodeCache({
  clear(nodeIds) {
    for (const id of nodeIds) undoStacks.delete(id);
  },
  clearAll: () => undoStacks.clear(),
});

/** What a card keeps in its node beside the prompt. */
const fields = [
  'workbenchModel',
  'workbenchParams',
  'workbenchFilmFilter',
  'workbenchStyle',
  'workbenchViewMode',
  'workbenchCameraSettings',
  'workbenchPrefixPrompt',
  'workbenchSuffixPrompt',
  'cardCrops',
  'pickedTask',
  'quickFunctionId',
];

function snapshotOf(card: Card): WorkbenchSnapshot {
  const { words: prompt, incomingSources } = card.store.getState();
  const data = card.data();
  const kept: CanvasNodeData = Object.fromEntries(fields.map(field => [field, data[field]]));
  // When it was chosen is no choice.
  const workbenchParams = kept.workbenchParams && { ...kept.workbenchParams, at: 0 };
  return { prompt, incomingSources, fields: { ...kept, workbenchParams } };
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

function applySnapshot(card: Card, { prompt, fields, incomingSources }: WorkbenchSnapshot): void {
  const { workbenchParams } = fields;
  card.change(() => {
    card.patchNode({
      ...fields,
      workbenchParams: workbenchParams && { ...workbenchParams, at: Date.now() },
    });
    restoreSources(card, incomingSources);
  });
  card.type(prompt);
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
    read: () => snapshotOf(card),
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
