import { sendWindowEvent } from '@/common/windowEvents';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';

/** Opens the login. Whoever was in a project comes back to it. */
export const openLogin = () => sendWindowEvent('orvex_request_relogin');

let isAsking = false;

/** While the question is open, no other message needs to say that a login is missing. */
export const isAskingToLogIn = () => isAsking;

/** Says what needs an account, and offers the way to it. Several that need it at once ask once. */
export async function askToLogIn(message: string): Promise<void> {
  if (isAsking) return;
  isAsking = true;
  const wantsLogin = await confirmDialog({
    title: '还没有登录',
    message,
    confirmLabel: '登录',
    cancelLabel: '暂不登录',
    danger: false,
  }).finally(() => {
    isAsking = false;
  });
  if (wantsLogin) openLogin();
}
