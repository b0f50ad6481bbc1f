import { wait } from '@/common/async';
import { createLog } from '@/common/log';
import type { Persistence } from '@/storage/collections/databases';

/** What a piece of work has made, for as long as its project hasn't been saved with it. */
export interface WaitingOutcome {
  id: string;
  /** Empty when nobody knows it: then the first project whose node takes the outcome. */
  projectId: string;
  nodeId: string;
  /** The name of its kind of work. */
  kind: string;
  outcome: unknown;
  /** Outcomes reach their node in this order. */
  at: number;
}

export interface OutcomeStore {
  /** Answers after the first try. What can't be written is kept in this page and tried again until it can. */
  put(outcome: WaitingOutcome): Promise<void>;
  remove(ids: readonly string[]): Promise<void>;
  all(): Promise<WaitingOutcome[]>;
}

interface Collaborators {
  persistence: Persistence<WaitingOutcome> | null;
  /** Another window may have the project. */
  announce(projectId: string): void;
  /** Hears of the first write that fails, and not again until one has succeeded. */
  onFailure(error: unknown): void;
  retryMs?: number;
}

const log = createLog('nodeWork');

export function createOutcomeStore({
  persistence,
  announce,
  onFailure,
  retryMs = 1000,
}: Collaborators): OutcomeStore {
  /** Not yet in the database. */
  const unwritten = new Map<string, WaitingOutcome>();
  let isFailing = false;
  let retrying: Promise<void> | undefined;

  async function write(outcome: WaitingOutcome) {
    try {
      await persistence?.put(outcome);
      isFailing = false;
    } catch (error) {
      log.error('结果暂时存不下，稍后重试', error);
      if (!isFailing) onFailure(error);
      isFailing = true;
      retrying ??= retry();
      return;
    }
    // Its project may have been saved with it meanwhile.
    if (!unwritten.delete(outcome.id)) await persistence?.remove(outcome.id);
    else announce(outcome.projectId);
  }

  async function retry() {
    await wait(retryMs);
    retrying = undefined;
    for (const outcome of [...unwritten.values()]) await write(outcome);
  }

  const stored = async () => (await persistence?.loadAll()) ?? [];

  return {
    async put(outcome) {
      unwritten.set(outcome.id, outcome);
      await write(outcome);
    },
    async remove(ids) {
      for (const id of ids) if (!unwritten.delete(id)) await persistence?.remove(id);
    },
    async all() {
      // Taken first: what is written during the read may be in neither place after it.
      const own = [...unwritten.values()];
      return [...new Map([...(await stored()), ...own].map(entry => [entry.id, entry])).values()];
    },
  };
}
