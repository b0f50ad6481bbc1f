import type { Application } from '../application';
import type { Releases } from './releases';

/** Longer than the slowest honest start, reloads by the boot watchdog included. */
const trialMs = 90_000;

interface TrialParts {
  releases: Releases;
  version: string;
  /** Without one, nobody may ever open the page. */
  hasWindow: boolean;
  application: Pick<Application, 'onQuit' | 'quit'>;
}

/**
 * A new release whose window stays empty ends with a failure, on which the launcher goes back to the one before.
 * Answers what to call when the page has drawn.
 */
export function startTrial({ releases, version, hasWindow, application }: TrialParts): () => void {
  if (hasWindow && releases.isOnTrial(version)) {
    application.onQuit(() => {
      if (releases.isOnTrial(version)) process.exitCode ||= 1;
    });
    setTimeout(() => releases.isOnTrial(version) && application.quit(), trialMs).unref();
  }
  return () => void releases.endTrial(version);
}
