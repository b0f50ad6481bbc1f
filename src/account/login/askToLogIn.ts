import { sendWindowEvent } from '@/common/windowEvents';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';

/** Opens the login. Whoever was in a project comes back to it. */
export const openLogin = () => sendWindowEvent('orvex_request_relogin');

/** Says what needs an account, and offers the way to it. */
export async function askToLogIn(message: string): Promise<void> {
  const wantsLogin = await confirmDialog({
    title: '还没有登录',
    message,
    confirmLabel: '登录',
    cancelLabel: '暂不登录',
    danger: false,
  });
  if (wantsLogin) openLogin();
}
