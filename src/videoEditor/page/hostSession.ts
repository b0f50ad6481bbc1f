import { CLOSE_FLUSH_BUDGET_MS, SAVE_FLUSH_BUDGET_MS } from '@/common/cutBridge/frames';
import { leaveFocusedField } from '@/kit/keys';
import { reloadTheme } from '@/kit/theme/themeStore';
import { createBridgeClient, type WorkbenchBridge } from '../bridge/bridgeClient';
import { readCanvasImportEntries, useCanvasImportStore } from '../bridge/canvasImportStore';
import { answerCloseRequest } from '../bridge/closing';
import type { HostConnection } from '../bridge/connectToHost';
import { reportWindowErrors } from '../bridge/errorReports';
import { applyHostTheme } from '../bridge/hostTheme';
import { EditorCore } from '../core/EditorCore';
import { openExportDialogIfReady } from '../core/openExportDialog';
import { useExportDialogStore } from '../export/exportDialogStore';
import { toast } from '../ui/toast';
import { refuseToLeave } from './leaving';
import { flushProject, syncProjectNameFromHost } from './storedProject';

/** Ties the editor to the studio, for the rest of the page's life. */
export function startHostSession({ projectId, projectName, port }: HostConnection): WorkbenchBridge {
  const bridge = createBridgeClient(port);
  const editor = EditorCore.getInstance();
  const hasProject = () => editor.project.getActiveOrNull() !== null;

  const stopWaitingForProject = editor.project.subscribe(() => {
    if (!hasProject() || editor.project.getIsLoading()) return;
    stopWaitingForProject();
    syncProjectNameFromHost(editor, projectId, projectName);
  });
  reportWindowErrors(bridge);

  bridge.onEvent('close.request', ({ requestId, savesOnly = false }) => {
    // Running work only holds the page open: what was edited meanwhile is stored all the same.
    const confirmed = savesOnly || !refuseToLeave();
    if (confirmed) leaveFocusedField();
    void answerCloseRequest({
      bridge,
      requestId,
      decision: { confirmed },
      flush: () => flushProject(editor),
      budgetMs: savesOnly ? SAVE_FLUSH_BUDGET_MS : CLOSE_FLUSH_BUDGET_MS,
    });
  });
  bridge.onEvent('export.request', () =>
    openExportDialogIfReady({
      hasProject,
      open: () => useExportDialogStore.getState().setOpen(true),
      notify: toast.warning,
    }),
  );
  bridge.onEvent('theme.change', theme => {
    reloadTheme();
    applyHostTheme(theme);
  });
  bridge.onEvent('canvas.import', payload => {
    const entries = readCanvasImportEntries(payload);
    if (entries.length > 0) useCanvasImportStore.getState().request(entries);
  });
  return bridge;
}
