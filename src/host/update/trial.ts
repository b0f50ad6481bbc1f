import { createLog } from '@/common/log';
import type { Application } from '../application';
import type { Releases } from './releases';

/** Longer than the slowest honest start, reloads by the boot watchdog included. */
const trialMs = 90_000;

interface TrialParts {
  releases: Pick<Releases, 'isOnTrial' | 'endTrial' | 'noteEmptyClose'>;
  version: string;
  /** Without one, nobody may ever open the page. */
  hasWindow: boolean;
  application: Pick<Application, 'onQuit' | 'quit'>;
}

/**
 * A new release whose window stays empty ends with a failure, on which the launcher goes back to the one before. A user
 * who closes it may only have been impatient, once.
 * Answers what to call when the page has drawn.
 */
export function startTrial({ releases, version, hasWindow, application }: TrialParts): () => void {
  // Remembered here: on a disk that the download has filled, the pointer would end a studio in which somebody works.
  let hasDrawn = false;
  if (hasWindow && releases.isOnTrial(version)) {
    let isLate = false;
    application.onQuit(() => {
      if (!hasDrawn && (isLate || releases.noteEmptyClose() > 1)) process.exitCode ||= 1;
    });
    const giveUp = () => {
      isLate = true;
      if (!hasDrawn) application.quit();
    };
    setTimeout(giveUp, trialMs).unref();
  }
  return () => {
    hasDrawn = true;
    releases.endTrial(version).catch(error => createLog('Update').warn('Trial not ended:', error));
  };
}
