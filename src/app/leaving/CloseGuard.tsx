import { useEffect, useState } from 'react';
import { hasUnsavedTexts } from '@/kit/overlays/unsavedTexts';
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

/** Asks only about what would be lost. */
async function closeOrStay() {
  if ((await saveBeforeLeaving('不保存并关闭')) && (await mayEndRuns())) await closeWindow();
  else platformHost.shell.cancelClose();
}

/** Answers the host when the user closes the window by other means than the home's own button. */
export function CloseGuard() {
  const [isAsking, setAsking] = useState(false);
  useEffect(
    () =>
      platformHost.shell.onShowCloseConfirm(() => {
        platformHost.shell.ackCloseConfirm();
        // Who gives up what he has written has said that he wants to go.
        if (currentProject() && !hasUnsavedTexts()) setAsking(true);
        else void closeOrStay();
      }),
    [],
  );

  async function answer(choice: 'cancel' | 'confirm') {
    if (choice === 'confirm') await closeOrStay();
    else platformHost.shell.cancelClose();
    setAsking(false);
  }
  return <CloseConfirmDialog show={isAsking} onClose={answer} />;
}
