import { GlobalConfirmHost } from '@/kit/dialogs/GlobalConfirmHost';
import type { WorkbenchBridge } from '../bridge/bridgeClient';
import { ExportDialogHost } from '../export/dialog/ExportDialogHost';
import { ToastStack } from '../ui/ToastStack';
import { EditorBootstrap } from './EditorBootstrap';
import { EditorLayout } from './EditorLayout';
import { MigrationProgressDialog } from './MigrationProgressDialog';
import type { HostProject } from './openHostProject';
import styles from './page.module.css';

export function EditorRoot({ bridge, ...project }: HostProject & { bridge?: WorkbenchBridge }) {
  return (
    <>
      <EditorBootstrap {...project}>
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
