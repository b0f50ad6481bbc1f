import { peekCanvasReadonly } from '@/canvas/model/readonlyState';
import { leaveFocusedField } from '@/kit/keys';
import { platformHost } from '@/platform/platformHost';
import { saveWorkbenches } from '@/projects/leaving/leaveGuards';
import { currentProject } from '@/projects/open/openProject';
import { saveCurrentProject } from '@/projects/services';
import { autosave } from '../canvas/services';
import { flushPendingWrites } from './pendingWrites';

/** The system is ending the host: there is no time to ask the user anything. */
export function saveOnHostRequest(): () => void {
  const { onSaveRequest, ackSaveRequest } = platformHost.shell;
  return onSaveRequest(async () => {
    // A name that is being typed is taken only when its field is left.
    leaveFocusedField();
    const workbenches = saveWorkbenches();
    try {
      const project = currentProject();
      if (project && !peekCanvasReadonly() && autosave.hasUnsavedChanges(project.id))
        await saveCurrentProject();
      await Promise.all([flushPendingWrites(), workbenches]);
    } finally {
      ackSaveRequest();
    }
  });
}
