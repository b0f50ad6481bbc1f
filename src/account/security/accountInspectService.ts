import { errorMessage } from '@/common/errors';
import type { HostResult } from '@/common/results';
import { readAccountId } from '@/platform/identity';
import { platformHost } from '@/platform/platformHost';
import { userService } from '../userService';

type Refusal = HostResult & { success: false };

/** A call of the host in the name of whoever is logged in. It never rejects. */
function asCurrentUser<Args extends unknown[], Answer>(
  call: ((accountId: string, cookies: string, ...args: Args) => Promise<Answer>) | undefined,
) {
  return async (...args: Args): Promise<Answer | Refusal> => {
    if (!call) return { success: false, message: '网页版不支持此操作，请使用桌面版' };
    try {
      return await call(readAccountId(), userService.getStoredCookies() ?? '', ...args);
    } catch (error) {
      return { success: false, message: errorMessage(error) };
    }
  };
}

const { auth } = platformHost;

/** Looks into accounts without logging into them, and closes them. */
export const accountInspectService = {
  verifyByPassword: asCurrentUser(auth.accountInspectPassword),
  sendSms: asCurrentUser(auth.accountInspectSmsSend),
  verifyBySms: asCurrentUser(auth.accountInspectSms),
  wechatCreate: asCurrentUser(auth.accountInspectWeChatCreate),
  wechatPoll: asCurrentUser(auth.accountInspectWeChatPoll),
  deactivate: asCurrentUser(auth.accountInspectDeactivate),
  selfOverview: asCurrentUser(auth.accountSelfOverview),
  selfDelete: asCurrentUser(auth.accountSelfDelete),
  isWeChatAvailable: () => typeof auth.accountInspectWeChatCreate === 'function',
};
