/*
 * Carries a login by QR code through three calls that the page makes in order: create a scan, poll
 * its status, claim it. Creating makes a secret nonce and gives the site only its hash; the page
 * keeps the nonce and hands it back with the claim, which returns the user and the cookies. The
 * handlers keep nothing between calls, so scene and nonce have to come from the caller each time.
 */
import { createHash, randomBytes } from 'node:crypto';
import { answering, choiceOf, dataOf, messageOf, refuse, scanSessionOf } from '@/common/accountSite/answers';
import type { ScanStatus } from '@/common/bridge/signInApi';
import { isUsableUserRecord } from '@/common/gatewayUser';
import { createLog } from '@/common/log';
import { isUsableText } from '@/common/texts';
import type { ChannelRegistry } from '../../channels';
import { cookieHeaderFromSetCookie } from '../cookies';
import type { Gateway } from '../gateway';

const log = createLog('WeChatMPScan');

/**
 * The statuses that are handed on as they are; any other is reported as `expired`.
 */
const statuses: readonly ScanStatus[] = ['pending', 'scanned', 'authorized', 'confirmed', 'expired'];

/** Login by scanning a code in WeChat. The site learns the nonce only when the page claims the confirmed scan. */
export function registerWechatScanHandlers(
  channels: ChannelRegistry,
  { gatewayJsonRequest }: Pick<Gateway, 'gatewayJsonRequest'>,
): void {
  channels.handle('wechatMPScanCreate', () =>
    answering(log, 'create handler error:', async () => {
      // 32 random bytes, written as 64 hex digits.
      const nonce = randomBytes(32).toString('hex');
      // The hash is taken over the hex text, not over the bytes behind it. The claim sends that
      // same text, so changing the form of one without the other would break the match.
      const cn = createHash('sha256').update(nonce).digest('hex');
      const { body } = await gatewayJsonRequest({
        path: `/api/oauth/wechat_mp/scan/new?cn=${cn}`,
        method: 'GET',
      });
      const data = dataOf(body);
      if (!data) return refuse(messageOf(body, '创建扫码会话失败'));
      const session = scanSessionOf(data);
      // `nonce` stands after the spread, so a field of that name in the session couldn't replace
      // it.
      return session ? { success: true, ...session, nonce } : refuse('扫码会话响应格式错误');
    }),
  );

  channels.handle('wechatMPScanPoll', async scene => {
    if (!isUsableText(scene)) return refuse('缺少 scene 参数');
    return answering(log, 'poll handler error:', async () => {
      const { body } = await gatewayJsonRequest({
        path: `/api/oauth/wechat_mp/scan/status?scene=${encodeURIComponent(scene)}`,
        method: 'GET',
      });
      const data = dataOf(body);
      if (!data) return refuse(messageOf(body, '查询扫码状态失败'));
      // A status such as `failed` becomes `expired`, so the page never meets a value outside its
      // type.
      return { success: true, status: choiceOf(statuses, data.status, 'expired') };
    });
  });

  channels.handle('wechatMPScanClaim', async (scene, nonce) => {
    // Both are needed: the scene says which scan is meant, and the nonce shows that the caller is
    // the one who created it.
    if (!isUsableText(scene) || !isUsableText(nonce)) return refuse('缺少 scene 或 nonce 参数');
    return answering(log, 'claim handler error:', async () => {
      const { body, setCookie } = await gatewayJsonRequest({
        path: '/api/oauth/wechat_mp/scan/claim',
        method: 'POST',
        body: { scene, nonce },
      });
      const data = dataOf(body);
      if (!data) return refuse(messageOf(body, '认领登录失败'));
      // The user sits one level deeper here than in a login by text message: in `data.user`, not
      // in `data` itself.
      if (!isUsableUserRecord(data.user)) return refuse('认领成功但用户数据缺失');
      return { success: true, user: data.user, cookies: cookieHeaderFromSetCookie(setCookie) };
    });
  });
}
