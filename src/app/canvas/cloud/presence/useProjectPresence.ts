/*
 * Runs a presence session for as long as a project is open, the feature is on and a user is signed
 * in. The effect first finds the cloud id, then opens the session, connects it to page events and
 * lets the gate ask its question. Its cleanup ends all of this, also when the id arrives late. The
 * hook hands out the session, the label of the device that made this one a viewer, and the way
 * back to editing.
 */
import { useEffect, useState } from 'react';
import { useAuthState } from '@/account/authState';
import { openDocument } from '@/canvas/model/openDocument';
import {
  peekCanvasReadonly,
  projectReadonlyReason,
  type ReadonlyReason,
  setProjectReadonly,
  subscribeToReadonly,
} from '@/canvas/model/readonlyState';
import { listen } from '@/common/listen';
import { createLog } from '@/common/log';
import { together } from '@/common/together';
import { useFeature } from '@/platform/features/FeatureConfigProvider';
import { platformHost } from '@/platform/platformHost';
import { projectCloudLinks } from '@/projects/cloud/links';
import { compareSyncState } from '@/projects/cloud/syncState';
import { useProjectSync } from '@/projects/cloudSync';
import { listedProject } from '@/projects/lists/projectLists';
import { useOpenProject } from '@/projects/open/openProject';
import { projectActions } from '@/projects/services';
import { projectSyncMarks } from '@/storage/projects/syncMarks';
import { hasUnsyncedLocalCopy } from '@/storage/projects/unsyncedMarks';
import { saveChanges } from '../../../leaving/saveBeforeLeaving';
import { autosave } from '../../services';
import { createPresenceGate } from './presenceGate';
import { openPresenceSession, type PresenceSession } from './presenceSession';
import { presenceRequests } from './requests';

const log = createLog('presence');

const currentMode = () => (peekCanvasReadonly() ? 'view' : 'edit');

async function cloudIdOf(projectId: string, owner: string) {
  if (platformHost.kind === 'web') return projectId;
  const link = await projectCloudLinks.get(projectId);
  // A link that belongs to another account counts as none, and without a cloud id no session is
  // opened.
  return link?.owner === owner ? link.cloudId : undefined;
}

async function isUnsynced(projectId: string): Promise<boolean> {
  // Unsaved edits and a deferred sync decide at once, in either edition, before anything stored is
  // read.
  if (autosave.hasUnsavedChanges(projectId) || projectSyncMarks.isProjectSyncDeferred(projectId)) return true;
  if (platformHost.kind === 'web') return hasUnsyncedLocalCopy(projectId);
  const link = await projectCloudLinks.get(projectId);
  const entry = listedProject(projectId);
  // A desktop project that has no link is not held to be unsynced.
  return link !== null && compareSyncState(link, entry, link.rev) === 'dirty';
}

/** Opens the project anew, with the other device's changes and the results that arrived while it was only viewed. */
function makeEditable(projectId: string) {
  // Only the read-only state that the choice to view has set is lifted. One with another reason,
  // such as 'tab', stays, and the project isn't opened again.
  if (projectReadonlyReason() !== 'device') return;
  setProjectReadonly(false);
  void projectActions.handleOpenProject(projectId);
}

/** Tells the session what happens in the page. Answers how to end it. */
function attend(session: PresenceSession): () => void {
  // `close` is listed twice, for leaving the page and for the end of the effect. Whichever comes
  // second sends nothing.
  return together(
    listen(document, 'visibilitychange', session.onVisibility),
    listen(window, 'pagehide', session.close),
    subscribeToReadonly(() => session.setMode(currentMode())),
    useOpenProject.subscribe(({ saveStatus, baseline }, before) => {
      // Compared by identity: while both arrays are still those of the baseline, a save writes
      // what was loaded and must not pass for an edit to the other devices.
      const isAsLoaded =
        openDocument.nodes === baseline?.nodes && openDocument.connections === baseline.connections;
      // Only the step into 'saving' counts. Other changes of the store during the same save would
      // otherwise note further edits.
      if (saveStatus === 'saving' && before.saveStatus !== 'saving' && !isAsLoaded)
        session.noteEdit(Date.now());
    }),
    session.close,
  );
}

/** Presence of the open project, with the question whether to edit it beside another device. */
export function useProjectPresence(projectId: string, reason: ReadonlyReason | null) {
  const apiId = useAuthState(state => state.currentUser?.apiId);
  const hasCloud = useProjectSync(state => state.sync !== undefined) || platformHost.kind === 'web';
  // The reason 'device' must not switch this off: a viewer needs the session to see who is there
  // and to ask for editing again.
  const enabled = useFeature('projectPresence.enabled') && hasCloud && reason !== 'tab';
  const [presence, setPresence] = useState<{ session: PresenceSession; requestEdit(): void }>();
  const [deviceLabel, setDeviceLabel] = useState<string>();

  useEffect(() => {
    if (!enabled || !apiId) return;
    let isCurrent = true;
    let end: (() => void) | undefined;
    function start(cloudProjectId: string | undefined) {
      // The effect may have been cleaned up while the id was being read. A session opened now
      // would have nobody to close it.
      if (!cloudProjectId || !isCurrent) return;
      const session = openPresenceSession(
        { cloudProjectId, mode: currentMode() },
        { ...presenceRequests, visible: () => !document.hidden },
      );
      const { askOnOpening, requestEdit } = createPresenceGate({
        session,
        isCurrent: () => isCurrent,
        isUnsynced: () => isUnsynced(projectId),
        saveChanges,
        makeEditable: () => makeEditable(projectId),
        onViewing: setDeviceLabel,
      });
      end = attend(session);
      setPresence({ session, requestEdit });
      askOnOpening().catch(error => log.warn('打开时判在线失败，按没人在处理', error));
    }
    cloudIdOf(projectId, String(apiId)).then(start, error => log.warn('读项目绑定失败，本次不报在线', error));
    // The flag falls first, so an answer to an open question, or a first beat still under way,
    // changes nothing in the next project. `end` is undefined if no session was opened.
    return () => {
      isCurrent = false;
      end?.();
      setPresence(undefined);
    };
  }, [enabled, apiId, projectId]);

  // Without a session there is nobody to ask about, so the request to edit goes straight to
  // opening the project anew.
  return {
    session: presence?.session,
    deviceLabel,
    requestEdit: presence?.requestEdit ?? (() => makeEditable(projectId)),
  };
}
