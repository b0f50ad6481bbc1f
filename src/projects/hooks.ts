import { useEffect } from 'react';
import { openDocument } from '@/canvas/model/openDocument';
import { startOriginalityTracking } from '@/canvas/model/originality/tracking';
import { peekCanvasReadonly } from '@/canvas/model/readonlyState';
import { markBootPhase, timeBootStep } from '@/platform/bootTiming';
import { platformHost } from '@/platform/platformHost';
import { indexMirror } from './lists/indexMirror';
import { followProjectLists } from './lists/projectLists';
import { backfillProjectsToDisk } from './maintenance/backfill';
import { createBootMaintenance } from './maintenance/bootMaintenance';
import { healProjectList } from './maintenance/heal';
import { startMissedResults } from './open/missedResults';
import { currentProject } from './open/openProject';
import {
  missedWriteJournal,
  type ProjectActions,
  projectActions,
  projectManager,
  projectMirror,
  saveCurrentProject,
  storedProjects,
} from './services';

const healPause = 30_000;

function startMaintenance(): () => void {
  markBootPhase('authenticated');
  let healedAt = Date.now();
  const heal = () => healProjectList({ stored: storedProjects, index: indexMirror });
  const backfill = () =>
    backfillProjectsToDisk({ manager: projectManager, stored: storedProjects, mirror: projectMirror });
  const maintenance = createBootMaintenance({
    heal: () => timeBootStep('boot-heal', heal),
    backfill: () => timeBootStep('boot-backfill', backfill),
  });
  maintenance.start();

  /** Browser edition: the account's other devices may have changed the list. */
  function healAgain() {
    if (document.hidden || Date.now() - healedAt < healPause) return;
    healedAt = Date.now();
    void heal();
  }
  if (platformHost.kind === 'web') document.addEventListener('visibilitychange', healAgain);
  return () => {
    maintenance.cancel();
    document.removeEventListener('visibilitychange', healAgain);
  };
}

const trackOriginality = () => startOriginalityTracking({ document: openDocument, currentProject });

const giveMissedResults = () =>
  startMissedResults({
    document: openDocument,
    isReadonly: peekCanvasReadonly,
    journal: missedWriteJournal,
    save: saveCurrentProject,
  });

/**
 * The project actions. The open project's originality ledger follows its canvas, nodes that come back get the results that
 * they missed, and from a login on the list of projects is kept healthy in the background.
 */
export function useProjectActions({ isSignedIn }: { isSignedIn: boolean }): ProjectActions {
  useEffect(followProjectLists, []);
  useEffect(trackOriginality, []);
  useEffect(giveMissedResults, []);
  useEffect(() => (isSignedIn ? startMaintenance() : undefined), [isSignedIn]);
  return projectActions;
}

/** Writes what waits for its turn, so that nothing is lost with the window. */
export async function flushProjects(): Promise<void> {
  await Promise.all([projectMirror.flushProjectMirrorNow(), indexMirror.flushProjectsIndexNow()]);
}

function flushWhenLeaving(): () => void {
  const flush = () => void flushProjects();
  function beforeUnload(event: BeforeUnloadEvent) {
    if (platformHost.kind === 'web' && indexMirror.hasPendingWrite()) event.preventDefault();
    flush();
  }
  window.addEventListener('blur', flush);
  window.addEventListener('beforeunload', beforeUnload);
  return () => {
    window.removeEventListener('blur', flush);
    window.removeEventListener('beforeunload', beforeUnload);
    flush();
  };
}

/** For the page's root: the copies of projects outside the page are written when the user turns away from it. */
export function useFlushOnBlur(): void {
  useEffect(flushWhenLeaving, []);
}
