/*
 * Registers the channels for inspecting and closing another account, and for viewing or deleting
 * the session's own. Each handler hands `inSession` its credentials, an argument check already
 * worked out, and a piece of work. `inSession` refuses on a missing session or a bad argument, and
 * otherwise gives the work an `ask` function that sends with the session's cookie headers. The
 * work passes the body to a reader that shapes the page's answer. Password, code or scan comes
 * first, since closing another account needs the ticket.
 */
import { answering, dataOf, type Refusal, refuse } from '@/common/accountSite/answers';
import {
  parseInspectTicket,
  readDeactivation,
  readMessage,
  readScanProgress,
  readScanSession,
} from '@/common/accountSite/inspection';
import { readOverview } from '@/common/accountSite/overview';
import { createLog } from '@/common/log';
import { isUsableText } from '@/common/texts';
import type { ChannelRegistry } from '../../channels';
import { credentials } from '../accountCall';
import type { Gateway } from '../gateway';
import { codeRefusal, phoneRefusal } from '../signIn/sms';

const log = createLog('AccountInspect');

/**
 * Undefined means no objection, which lets callers chain checks with `??` and stop at the first
 * refusal.
 */
const sessionRefusal = (accountId: unknown, cookieHeader: unknown) =>
  isUsableText(accountId) && isUsableText(cookieHeader) ? undefined : refuse('登录状态已失效，请重新登录');

/**
 * How a user looks into another account of theirs and closes one: they prove whose it is by password, code or scan, and
 * get a ticket for it.
 */
export function registerAccountInspectionHandlers(
  channels: ChannelRegistry,
  { gatewayRequest }: Pick<Gateway, 'gatewayRequest'>,
): void {
  /** A session's calls: `ask` answers the body of whatever the site says. */
  async function inSession<Answer>(
    what: string,
    [accountId, cookieHeader]: [accountId: string, cookieHeader: string],
    argumentRefusal: Refusal | undefined,
    work: (ask: (method: string, path: string, body?: object) => Promise<unknown>) => Promise<Answer>,
  ): Promise<Answer | Refusal> {
    // A missing session is reported ahead of a bad argument: with both wrong, the user is told to
    // sign in again.
    const refusal = sessionRefusal(accountId, cookieHeader) ?? argumentRefusal;
    if (refusal) return refusal;
    const headers = { 'Content-Type': 'application/json', ...credentials.cookie(accountId, cookieHeader) };
    return answering(log, `${what} handler error:`, () =>
      work(async (method, path, body) => {
        // An undefined body stays undefined through `&&`, so GET and DELETE calls go out without
        // one.
        const answer = await gatewayRequest({ method, path, headers, body: body && JSON.stringify(body) });
        // The status code is dropped here, so the readers have only the body to judge success by.
        return answer.body;
      }),
    );
  }

  // The account name is trimmed before sending; the password goes as typed, because spaces may
  // belong to it.
  channels.handle('accountInspectPassword', (accountId, cookieHeader, account, password) =>
    inSession(
      'password',
      [accountId, cookieHeader],
      isUsableText(account) && password ? undefined : refuse('请输入账号和密码'),
      async ask =>
        parseInspectTicket(
          await ask('POST', '/api/account/inspect/password', { account: account.trim(), password }),
        ),
    ),
  );

  channels.handle('accountInspectSmsSend', (accountId, cookieHeader, phone) =>
    inSession('sms-send', [accountId, cookieHeader], phoneRefusal(phone), async ask =>
      readMessage(await ask('POST', '/api/account/inspect/sms/send?turnstile=', { phone }), '验证码发送失败'),
    ),
  );

  // The phone is checked first, and `codeRefusal` runs only if the phone passes. The ticket is
  // parsed from the answer the same way as for a password.
  channels.handle('accountInspectSms', (accountId, cookieHeader, phone, code) =>
    inSession('sms', [accountId, cookieHeader], phoneRefusal(phone) ?? codeRefusal(code), async ask =>
      parseInspectTicket(await ask('POST', '/api/account/inspect/sms', { phone, code })),
    ),
  );

  channels.handle('accountInspectWeChatCreate', (accountId, cookieHeader) =>
    inSession('wechat-create', [accountId, cookieHeader], undefined, async ask =>
      readScanSession(await ask('GET', '/api/oauth/wechat_mp/scan/new?purpose=inspect')),
    ),
  );

  // One call makes one request and reports the progress at that moment; repeating it is left to
  // the caller.
  channels.handle('accountInspectWeChatPoll', (accountId, cookieHeader, scene) =>
    inSession(
      'wechat-poll',
      [accountId, cookieHeader],
      isUsableText(scene) ? undefined : refuse('缺少 scene 参数'),
      async ask => readScanProgress(await ask('POST', '/api/account/inspect/wechat', { scene })),
    ),
  );

  channels.handle('accountInspectDeactivate', (accountId, cookieHeader, ticket) =>
    inSession(
      'deactivate',
      [accountId, cookieHeader],
      isUsableText(ticket) ? undefined : refuse('验证已过期，请重新验证'),
      async ask => readDeactivation(await ask('POST', '/api/account/inspect/deactivate', { ticket })),
    ),
  );

  channels.handle('accountSelfOverview', (accountId, cookieHeader) =>
    inSession('self-overview', [accountId, cookieHeader], undefined, async ask => {
      // Both requests run at once. If either rejects, `Promise.all` rejects too, so no overview is
      // built from one half.
      const [self, bindings] = await Promise.all([
        ask('GET', '/api/user/self'),
        ask('GET', '/api/user/self/binding-overview'),
      ]);
      return { success: true, data: readOverview(dataOf(self), dataOf(bindings)) };
    }),
  );

  // Takes no ticket, unlike `accountInspectDeactivate`: the request names no account, and the
  // session's headers alone say which one is meant.
  channels.handle('accountSelfDelete', (accountId, cookieHeader) =>
    inSession('self-delete', [accountId, cookieHeader], undefined, async ask =>
      readMessage(await ask('DELETE', '/api/user/self'), '注销失败'),
    ),
  );
}
