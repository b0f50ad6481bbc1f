import { randomInt } from 'node:crypto';
import type { SandboxReply } from '../router';
import { refuse, succeed } from './access';
import type { SiteState } from './state';

const lifeMs = 5 * 60 * 1000;

/** "Sends" a code: the sandbox's page shows it. */
export function sendCode(site: SiteState, phone = ''): SandboxReply {
  const code = String(randomInt(100_000, 1_000_000));
  site.smsCodes.push({ phone, code, expiresAt: Date.now() + lifeMs });
  return succeed(undefined, '验证码已发送');
}

/** Uses a code up; answers why it doesn't count, or nothing. */
export function codeRefusal(
  site: SiteState,
  { phone, code }: { phone?: string; code?: string },
): SandboxReply | undefined {
  const sent = site.smsCodes.findLast(one => one.phone === phone);
  if (!sent || sent.code !== code) return refuse('验证码错误，请核对后重新输入');
  if (Date.now() > sent.expiresAt) return refuse('验证码已过期，请重新获取');
  site.smsCodes.splice(site.smsCodes.indexOf(sent), 1);
  return undefined;
}
