import { GlobalConfirmHost } from '@/kit/dialogs/GlobalConfirmHost';
import type { WorkbenchBridge } from '../bridge/bridgeClient';
import { ExportDialogHost } from '../export/dialog/ExportDialogHost';
import { ToastStack } from '../ui/ToastStack';
import { EditorBootstrap } from './EditorBootstrap';
import { EditorLayout } from './EditorLayout';
import { MigrationProgressDialog } from './MigrationProgressDialog';
import styles from './page.module.css';

interface EditorRootProps {
  projectId: string;
  projectName: string;
  bridge?: WorkbenchBridge;
}

export function EditorRoot({ projectId, projectName, bridge }: EditorRootProps) {
  return (
    <>
      <EditorBootstrap projectId={projectId} projectName={projectName}>
        <main className={styles.page}>
          <EditorLayout bridge={bridge} />
        </main>
        <ExportDialogHost bridge={bridge} />
      </EditorBootstrap>
      {/* Outside, since opening a project has things to tell too. */}
      <MigrationProgressDialog />
      <ToastStack />
      <GlobalConfirmHost />
    </>
  );
}
