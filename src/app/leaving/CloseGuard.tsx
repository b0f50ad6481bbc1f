import { useEffect, useEffectEvent, useState } from 'react';
import { listen } from '@/common/listen';
import { together } from '@/common/together';
import { useOneQuestion } from '@/kit/dialogs/useOneQuestion';
import { isReloadKey, leaveFocusedField, listenToKeysLast, takesText } from '@/kit/keys';
import { hasUnsavedTexts } from '@/kit/overlays/unsavedTexts';
import { platformHost } from '@/platform/platformHost';
import { currentProject } from '@/projects/open/openProject';
import { CloseConfirmDialog } from './CloseConfirmDialog';
import { closeWindow } from './closeWindow';
import { mayEndPage } from './mayEndPage';
import { flushPendingWrites } from './pendingWrites';
import { saveBeforeLeaving } from './saveBeforeLeaving';

/** Asks only about what would be lost. */
async function closeOrStay() {
  const isClosing = (await saveBeforeLeaving('不保存并关闭')) && (await closeWindow());
  if (!isClosing) platformHost.shell.cancelClose();
}

async function reloadOrStay() {
  if (!(await saveBeforeLeaving('不保存并刷新')) || !(await mayEndPage())) return;
  await flushPendingWrites();
  location.reload();
}

/** The studio's own window loads anew without a question, and a browser doesn't know all that would be lost. */
function useReloadKeys() {
  const askOnce = useOneQuestion();
  const press = useEffectEvent((event: KeyboardEvent) => {
    if (event.defaultPrevented || !isReloadKey(event)) return;
    event.preventDefault();
    leaveFocusedField();
    void askOnce(reloadOrStay);
  });
  useEffect(() => {
    const pressInField = (event: KeyboardEvent) => takesText(event.target) && press(event);
    return together(
      // Elsewhere the user may have given them another meaning. Fields keep their keys to themselves.
      listenToKeysLast(event => press(event)),
      listen(window, 'keydown', pressInField, { capture: true }),
    );
  }, []);
}

/**
 * Answers the host when the user closes the window by other means than the home's own button, and holds the keys that
 * load the page anew.
 */
export function CloseGuard() {
  const [isAsking, setAsking] = useState(false);
  useReloadKeys();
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
