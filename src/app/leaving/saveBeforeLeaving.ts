import { peekCanvasReadonly } from '@/canvas/model/readonlyState';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { zLayers } from '@/kit/zLayers';
import { currentProject } from '@/projects/open/openProject';
import { saveCurrentProject } from '@/projects/services';
import { autosave } from '../editor/services';

/** Saves the open project before it goes away. True when it may go: it is saved, or the user gives the changes up. */
export async function saveBeforeLeaving(confirmLabel: string): Promise<boolean> {
  const project = currentProject();
  if (!project || peekCanvasReadonly() || !autosave.hasUnsavedChanges(project.id)) return true;
  if (await saveCurrentProject()) return true;
  return confirmDialog({
    title: '项目没有保存',
    message: '最近的改动没有保存成功，现在离开会丢失它们。',
    confirmLabel,
    cancelLabel: '留在项目',
    zIndex: zLayers.BLOCKER + 20,
  });
}
