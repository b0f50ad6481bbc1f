import { createStore, type StoreApi, useStore } from 'zustand';
import { inTheAir } from '@/orders/inTheAir';
import type { SpeechFailure } from '../failure/records';
import { resetWithAccount } from './accountChange';

export interface SpeechResult {
  /** A stored file; the maker's own link where storing failed. */
  audioUrl: string;
  /** A node that it was made from: on the canvas it stands beside that. */
  sourceNodeId?: string;
}

export interface SpeechRunState<Result> {
  isGenerating: boolean;
  /** When the run under way began, or the last one. */
  startedAt: number | undefined;
  /** The sound that the page shows. */
  audioUrl: string | null;
  /** All that the last run answered. */
  result: Result | null;
  failure: SpeechFailure | null;
}

/** What a page makes. It goes on while the editor is closed, and its result waits there. */
export interface SpeechRun<Result extends SpeechResult> {
  store: StoreApi<SpeechRunState<Result>>;
  read(): SpeechRunState<Result>;
  /** Does nothing while a run is under way. Never fails: what `make` fails with is shown as `describe` puts it. */
  start(make: () => Promise<Result>, describe: (error: unknown) => SpeechFailure): Promise<void>;
  /** Says what is missing before a run. */
  fail(failure: SpeechFailure | string): void;
  /** Shows another sound: one of the history, with what is known of it, or none. */
  show(audioUrl: string | null, result?: Result | null): void;
}

const idle = { isGenerating: false, startedAt: undefined, audioUrl: null, result: null, failure: null };

/** `name` tells the runs of the page apart. */
export function createSpeechRun<Result extends SpeechResult = SpeechResult>(name: string): SpeechRun<Result> {
  const store = createStore<SpeechRunState<Result>>(() => idle);
  /** Another account must not find the sound of the last one. */
  let turn = 0;
  resetWithAccount(() => {
    turn += 1;
    store.setState(idle, true);
  });

  return {
    store,
    read: store.getState,
    async start(make, describe) {
      if (store.getState().isGenerating) return;
      const ownTurn = ++turn;
      const finish = (state: Partial<SpeechRunState<Result>>) => {
        if (ownTurn === turn) store.setState({ isGenerating: false, ...state });
      };
      store.setState({ ...idle, isGenerating: true, startedAt: Date.now() });
      // Closing the studio would lose what is paid for already.
      const runId = `speech:${name}:${ownTurn}`;
      inTheAir.add(runId);
      try {
        const result = await make();
        finish({ result, audioUrl: result.audioUrl });
      } catch (error) {
        finish({ failure: describe(error) });
      } finally {
        inTheAir.delete(runId);
      }
    },
    fail: failure => store.setState({ failure: typeof failure === 'string' ? { title: failure } : failure }),
    show: (audioUrl, result = null) => store.setState({ audioUrl, result, failure: null }),
  };
}

export const useSpeechRun = <Result extends SpeechResult>({ store }: SpeechRun<Result>) => useStore(store);
