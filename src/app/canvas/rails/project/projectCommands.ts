import { FileDown, FileJson, Package, Trash2 } from 'lucide-react';
import { clearCanvas } from '@/canvas/model/commands/deleteNodes';
import type { UserCommand } from '@/canvas/view/commands/userCommands';
import { chooseFiles } from '@/kit/chooseFiles';
import { toast } from '@/kit/dialogs/toast';
import { currentProject } from '@/projects/open/openProject';
import { projectActions } from '@/projects/services';
import { showImporting } from '../../../home/importing';
import { saveBeforeLeaving } from '../../../leaving/saveBeforeLeaving';

/** The file becomes a project of its own. It opens unless the user has gone elsewhere in the meantime. */
async function importAndOpen(file: File) {
  const startedIn = currentProject()?.id;
  const id = await projectActions.handleImportProjectFile(file);
  if (!id || currentProject()?.id !== startedIn) return;
  if (await saveBeforeLeaving('不保存并打开')) await projectActions.handleOpenProject(id);
}

const chooseProjectFile = () =>
  chooseFiles('.json,.cvpkg,application/json,application/zip', ([file]) => {
    void showImporting(file, importAndOpen(file));
  });

/** What both rails' project menus offer. */
export const projectCommands = {
  importProject: { id: 'import-project', label: '导入项目', icon: FileDown, run: chooseProjectFile },
  exportPackage: {
    id: 'export-package',
    label: '导出项目包',
    icon: Package,
    run: projectActions.handleExportProjectPackage,
  },
  exportJson: {
    id: 'export-json',
    label: '导出项目',
    icon: FileJson,
    run: projectActions.handleExportProject,
  },
  clearCanvas: {
    id: 'clear-canvas',
    label: '清空画布',
    icon: Trash2,
    tone: 'danger',
    changesCanvas: true,
    run() {
      if (clearCanvas()) toast.success('画布已清空（可撤销找回）');
    },
  },
} satisfies Record<string, UserCommand>;
