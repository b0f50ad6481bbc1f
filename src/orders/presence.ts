import type { DocumentStore } from '@/canvas/model/documentStore';
import { untilAborted, wait } from '@/common/async';
import { together } from '@/common/together';
import type { OrderPlace } from './records';

interface Collaborators {
  document: Pick<DocumentStore, 'node' | 'subscribe'>;
  /** The id of the project whose canvas the document holds. */
  projectId(): string | undefined;
  onProjectChange(listener: () => void): () => void;
  placeNow(place: OrderPlace): OrderPlace;
  /** Saves the open project. Answers when that has ended, well or not. */
  save(): Promise<unknown>;
}

/** A run isn't held up by a disk that doesn't answer. */
const saveMs = 5000;

/** Whether a node is still wanted. One that was deleted is again when undo has brought it back. */
export interface Presence {
  whenPresent(signal: AbortSignal): Promise<void>;
  /** Has a new node saved: a studio that is killed would leave what is paid for without a place. */
  whenSaved(): Promise<unknown>;
  stop(): void;
}

/** Follows the node of a run: nothing is ordered for one that was deleted, also after its project was left. */
export function createPresences({ document, projectId, onProjectChange, placeNow, save }: Collaborators) {
  const saves = new Map<string, Promise<unknown>>();

  return function follow(place: OrderPlace): Presence {
    if (place.projectId === undefined)
      return { whenPresent: async () => {}, whenSaved: async () => {}, stop() {} };
    let isDeleted = false;
    let isDue = false;
    const waiters = new Set<() => void>();

    function look() {
      isDue = false;
      if (projectId() === placeNow(place).projectId) isDeleted = document.node(place.id) === undefined;
      if (!isDeleted) for (const wake of waiters) wake();
    }
    // Not at once: whoever changes projects changes the canvas and then the name, or the other way round.
    function lookSoon() {
      if (!isDue) setTimeout(look);
      isDue = true;
    }
    return {
      whenPresent(signal) {
        lookSoon();
        const present = new Promise<void>(resolve => {
          waiters.add(resolve);
        });
        return untilAborted(signal, present);
      },
      async whenSaved() {
        // Whoever leaves a project saves it.
        if (projectId() !== placeNow(place).projectId) return;
        const saving = saves.get(place.id) ?? save().catch(() => {});
        saves.set(place.id, saving);
        await Promise.race([saving, wait(saveMs)]);
      },
      stop: together(document.subscribe('nodeIds', lookSoon), onProjectChange(lookSoon)),
    };
  };
}
