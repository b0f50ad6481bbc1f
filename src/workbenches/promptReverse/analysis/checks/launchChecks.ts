import { errorMessage } from '@/common/errors';
import { PromptReverseError } from '../../asking/reverseError';
import type { ModelAnswer } from '../../records';
import type { Check } from './askAboutMotion';
import { stopsAllQuestions } from './stopping';
import { verifyMotion } from './verifyMotion';
import { verifyPerformance } from './verifyPerformance';

/** A check's answer, the error that prevented it, or null when nothing was asked. */
export type CheckResult = ModelAnswer | PromptReverseError | null;

export interface CheckResults {
  motion: CheckResult;
  performance: CheckResult;
}

export interface RunningChecks {
  results: Promise<CheckResults>;
  stop(): void;
}

const isFailure = (result: CheckResult): result is PromptReverseError => result instanceof PromptReverseError;

const asReverseError = (error: unknown) =>
  error instanceof PromptReverseError
    ? error
    : new PromptReverseError('AI_REQUEST_FAILED', errorMessage(error), undefined, error);

/**
 * Checks movement and acting while the windows are analysed. The check of the acting begins when the windows or the
 * movement are done. A check never throws: its error is part of the results.
 */
export function launchChecks({ run, ...film }: Check, windowsDone: Promise<unknown>): RunningChecks {
  const stopping = new AbortController();
  const signal = AbortSignal.any([run.signal, stopping.signal]);
  const check: Check = { ...film, run: { ...run, signal } };
  const { aux } = run.checkpoint;

  async function once(
    name: 'motion' | 'performance',
    verify: (check: Check) => Promise<ModelAnswer>,
  ): Promise<CheckResult> {
    const kept = aux[name];
    if (kept) return structuredClone(kept);
    if (film.frames.length === 0) return null;
    try {
      const answer = await verify(check);
      aux[name] = structuredClone(answer);
      run.saveCheckpoint();
      return answer;
    } catch (error) {
      return asReverseError(error);
    }
  }

  const motion = once('motion', verifyMotion);
  async function checkActing(): Promise<CheckResult> {
    try {
      const first = await Promise.race([motion, windowsDone]);
      if (signal.aborted || stopsAllQuestions(first)) return null;
    } catch {
      // The analysis of the windows has failed, which ends the run.
      return null;
    }
    return once('performance', verifyPerformance);
  }
  const acting = checkActing();

  return {
    results: Promise.all([motion, acting]).then(([motion, performance]) =>
      signal.aborted
        ? { motion: isFailure(motion) ? motion : null, performance: null }
        : { motion, performance },
    ),
    stop: () => stopping.abort(),
  };
}
