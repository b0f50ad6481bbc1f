import { useEffect, useState } from 'react';
import { mayDropTexts } from '@/kit/overlays/unsavedTexts';
import { platformHost } from '@/platform/platformHost';
import { projectCloudSync } from '@/projects/cloudSync';
import { currentProject } from '@/projects/open/openProject';
import { CloseConfirmDialog } from './CloseConfirmDialog';
import { mayEndRuns } from './mayEndRuns';
import { flushPendingWrites } from './pendingWrites';
import { saveBeforeLeaving } from './saveBeforeLeaving';

async function closeWindow() {
  await Promise.all([flushPendingWrites(), projectCloudSync.flush(3000)]);
  platformHost.shell.confirmClose();
}

async function closeIfRunsMayEnd() {
  if ((await mayDropTexts()) && (await mayEndRuns())) await closeWindow();
  else platformHost.shell.cancelClose();
}

/** Answers the host when the user closes the window by other means than the home's own button. */
export function CloseGuard() {
  const [isAsking, setAsking] = useState(false);
  useEffect(
    () =>
      platformHost.shell.onShowCloseConfirm(() => {
        platformHost.shell.ackCloseConfirm();
        if (currentProject()) setAsking(true);
        else void closeIfRunsMayEnd();
      }),
    [],
  );

  async function answer(choice: 'cancel' | 'confirm') {
    if (choice === 'confirm' && (await saveBeforeLeaving('不保存并关闭')) && (await mayEndRuns()))
      return closeWindow();
    setAsking(false);
    platformHost.shell.cancelClose();
  }
  return <CloseConfirmDialog show={isAsking} onClose={answer} />;
}
