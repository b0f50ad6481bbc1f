import { openDocument } from '@/canvas/model/openDocument';
import { peekCanvasReadonly } from '@/canvas/model/readonlyState';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { zLayers } from '@/kit/zLayers';
import { currentProject } from '@/projects/open/openProject';
import { autosave } from '../editor/services';
import { leaveWorkbenches } from './leaveGuards';

/** A result that arrives during the save would be neither in the file nor in the journal. A text that streams never rests. */
async function saveUntilStill(savesLeft = 3): Promise<boolean> {
  const { nodes } = openDocument;
  if (!(await autosave.saveNow())) return false;
  return openDocument.nodes === nodes || savesLeft === 1 || saveUntilStill(savesLeft - 1);
}

/** True when the canvas holds nothing that isn't stored. A save that the sync has held back doesn't count. */
export async function saveChanges(): Promise<boolean> {
  const project = currentProject();
  return !project || peekCanvasReadonly() || !autosave.hasUnsavedChanges(project.id) || saveUntilStill();
}

/** Saves the open project before it goes away. True when it may go: it is saved, or the user gives the changes up. */
export async function saveBeforeLeaving(confirmLabel: string): Promise<boolean> {
  if (!(await leaveWorkbenches())) return false;
  if (await saveChanges()) return true;
  return confirmDialog({
    title: '项目没有保存',
    message: '最近的改动没有保存成功，现在离开会丢失它们。',
    confirmLabel,
    cancelLabel: '留在项目',
    zIndex: zLayers.BLOCKER + 20,
  });
}
