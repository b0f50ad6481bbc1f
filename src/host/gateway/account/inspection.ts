import type { AccountVerification, InspectionScanStatus } from '@/common/bridge/accountApi';
import { isRecord } from '@/common/isRecord';
import { createLog } from '@/common/log';
import type { ChannelRegistry } from '../../channels';
import { credentials } from '../accountCall';
import { friendlyAccountError } from '../accountErrors';
import { answering, choiceOf, dataOf, isText, messageOf, type Refusal, refuse } from '../answers';
import type { Gateway } from '../gateway';
import { codeRefusal, phoneRefusal } from '../signIn/sms';
import { scanSessionOf } from '../signIn/wechatScan';
import { readOverview } from './overview';

const log = createLog('AccountInspect');

const scanStatuses: readonly InspectionScanStatus[] = [
  'pending',
  'scanned',
  'authorized',
  'confirmed',
  'failed',
  'expired',
];

/** The site's refusal in words for the user. Its code tells the page when a fresh proof is wanted. */
function siteRefusal(answer: unknown, fallback: string) {
  const code = isRecord(answer) ? answer.code : undefined;
  return { ...refuse(friendlyAccountError(messageOf(answer, fallback))), ...(isText(code) && { code }) };
}

const sessionRefusal = (accountId: unknown, cookieHeader: unknown) =>
  isText(accountId) && isText(cookieHeader) ? undefined : refuse('登录状态已失效，请重新登录');

function verificationOf(data: Record<string, unknown>): AccountVerification | undefined {
  const { overview, ticket } = data;
  return isRecord(overview) && typeof ticket === 'string' ? { overview, ticket } : undefined;
}

function readVerification(answer: unknown) {
  if (!isRecord(answer)) return refuse('验证失败：响应格式错误');
  const data = dataOf(answer);
  if (!data) return siteRefusal(answer, '验证失败');
  const verification = verificationOf(data);
  return verification ? { success: true as const, data: verification } : refuse('验证响应缺少数据');
}

function readMessage(answer: unknown, fallback: string) {
  if (!isRecord(answer) || answer.success !== true) return siteRefusal(answer, fallback);
  return { success: true as const, message: messageOf(answer) };
}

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
    const refusal = sessionRefusal(accountId, cookieHeader) ?? argumentRefusal;
    if (refusal) return refusal;
    const headers = { 'Content-Type': 'application/json', ...credentials.cookie(accountId, cookieHeader) };
    return answering(log, `${what} handler error:`, () =>
      work(async (method, path, body) => {
        const answer = await gatewayRequest({ method, path, headers, body: body && JSON.stringify(body) });
        return answer.body;
      }),
    );
  }

  channels.handle('accountInspectPassword', (accountId, cookieHeader, account, password) =>
    inSession(
      'password',
      [accountId, cookieHeader],
      isText(account) && password ? undefined : refuse('请输入账号和密码'),
      async ask =>
        readVerification(
          await ask('POST', '/api/account/inspect/password', { account: account.trim(), password }),
        ),
    ),
  );

  channels.handle('accountInspectSmsSend', (accountId, cookieHeader, phone) =>
    inSession('sms-send', [accountId, cookieHeader], phoneRefusal(phone), async ask =>
      readMessage(await ask('POST', '/api/account/inspect/sms/send?turnstile=', { phone }), '验证码发送失败'),
    ),
  );

  channels.handle('accountInspectSms', (accountId, cookieHeader, phone, code) =>
    inSession('sms', [accountId, cookieHeader], phoneRefusal(phone) ?? codeRefusal(code), async ask =>
      readVerification(await ask('POST', '/api/account/inspect/sms', { phone, code })),
    ),
  );

  channels.handle('accountInspectWeChatCreate', (accountId, cookieHeader) =>
    inSession('wechat-create', [accountId, cookieHeader], undefined, async ask => {
      const answer = await ask('GET', '/api/oauth/wechat_mp/scan/new?purpose=inspect');
      const data = dataOf(answer);
      if (!data) return siteRefusal(answer, '创建扫码会话失败');
      const session = scanSessionOf(data);
      return session ? { success: true, ...session } : refuse('扫码会话响应格式错误');
    }),
  );

  channels.handle('accountInspectWeChatPoll', (accountId, cookieHeader, scene) =>
    inSession(
      'wechat-poll',
      [accountId, cookieHeader],
      isText(scene) ? undefined : refuse('缺少 scene 参数'),
      async ask => {
        const answer = await ask('POST', '/api/account/inspect/wechat', { scene });
        const data = dataOf(answer);
        if (!data) return siteRefusal(answer, '查询扫码状态失败');
        const status = choiceOf(scanStatuses, data.status, 'expired');
        const verification = status === 'confirmed' ? verificationOf(data) : undefined;
        return {
          success: true,
          status,
          ...(verification && { data: verification }),
          ...(status === 'failed' && { message: messageOf(data, '查询失败，请稍后重试') }),
        };
      },
    ),
  );

  channels.handle('accountInspectDeactivate', (accountId, cookieHeader, ticket) =>
    inSession(
      'deactivate',
      [accountId, cookieHeader],
      isText(ticket) ? undefined : refuse('验证已过期，请重新验证'),
      async ask => {
        const answer = await ask('POST', '/api/account/inspect/deactivate', { ticket });
        if (!isRecord(answer)) return refuse('注销失败：响应格式错误');
        if (answer.success !== true) return siteRefusal(answer, '注销失败');
        return { success: true, selfDeactivated: dataOf(answer)?.self_deactivated === true };
      },
    ),
  );

  channels.handle('accountSelfOverview', (accountId, cookieHeader) =>
    inSession('self-overview', [accountId, cookieHeader], undefined, async ask => {
      const [self, bindings] = await Promise.all([
        ask('GET', '/api/user/self'),
        ask('GET', '/api/user/self/binding-overview'),
      ]);
      return { success: true, data: readOverview(dataOf(self), dataOf(bindings)) };
    }),
  );

  channels.handle('accountSelfDelete', (accountId, cookieHeader) =>
    inSession('self-delete', [accountId, cookieHeader], undefined, async ask =>
      readMessage(await ask('DELETE', '/api/user/self'), '注销失败'),
    ),
  );
}
