import { changedKoubo, createKouboState } from '@/workbenches/koubo/model/state';
import type { KouboState } from '@/workbenches/koubo/records';
import { mergeKouboOutcome } from '@/workbenches/koubo/stages/outcome';
import type { KouboRun } from '@/workbenches/koubo/stages/runner';
import { orderDevice } from './orderBook';

/** A production that keeps what its runs land, as a node does. */
export function production(start: KouboState = createKouboState()) {
  let state = start;
  const { book } = orderDevice().openPage();
  return {
    get state() {
      return state;
    },
    run: (signal = new AbortController().signal, isResumed = false): KouboRun => ({
      place: { projectId: 'p', id: 'n' },
      book,
      state,
      isResumed,
      signal,
      land: async outcome => {
        state = changedKoubo(state, mergeKouboOutcome(state, JSON.parse(JSON.stringify(outcome))));
      },
    }),
  };
}
