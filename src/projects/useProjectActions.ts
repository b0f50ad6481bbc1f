import { useEffect } from 'react';
import { openDocument } from '@/canvas/model/openDocument';
import { startOriginalityTracking } from '@/canvas/model/originality/tracking';
import { markBootPhase } from '@/platform/bootTiming';
import { platformHost } from '@/platform/platformHost';
import { followProjectLists } from './lists/projectLists';
import { startMaintenance } from './maintenance/startMaintenance';
import { currentProject } from './open/openProject';
import { nodeWork, type ProjectActions, projectActions } from './services';

const trackOriginality = () => startOriginalityTracking({ document: openDocument, currentProject });

/**
 * The project actions. The open project's originality ledger follows its canvas, nodes get what paid work has brought for
 * them, and the list of projects is kept healthy in the background.
 */
export function useProjectActions({ isSignedIn }: { isSignedIn: boolean }): ProjectActions {
  // Projects on a disk are there for whoever uses the machine; those in the cloud belong to an account.
  const hasProjects = isSignedIn || platformHost.kind === 'desktop';
  useEffect(followProjectLists, []);
  useEffect(trackOriginality, []);
  useEffect(nodeWork.start, []);
  useEffect(() => {
    if (isSignedIn) markBootPhase('authenticated');
  }, [isSignedIn]);
  useEffect(() => (hasProjects ? startMaintenance() : undefined), [hasProjects]);
  return projectActions;
}
