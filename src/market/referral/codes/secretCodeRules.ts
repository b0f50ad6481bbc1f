/*
 * Checks a wanted code before it is sent, and words the state of an existing one.
 */
import { secretCodeShape } from '@/account/wallet/codes/promoCodes';
import type { SecretCode } from '@/account/wallet/codes/secretCodeApi';

const daySeconds = 86_400;
const lifeDays = 30;
/** The site refuses more than these. */
const blocked = new Set(['admin', 'official', 'support', 'system', '系统管理员', '官方客服中心']);

/** Whether somebody may reserve this word, and if not, why. */
export function checkSecretCodeInput(
  text: string,
): { ok: true; trimmed: string } | { ok: false; message: string } {
  const trimmed = text.trim();
  // Spreading counts code points, not UTF-16 units, so a rare character stored as a surrogate pair
  // counts once.
  const { length } = [...trimmed];
  if (length < 5 || length > 10) return { ok: false, message: '暗号长度需 5-10 个字符' };
  if (!secretCodeShape.test(trimmed)) return { ok: false, message: '暗号只能包含中文、英文字母和数字' };
  // Compares the whole word in lower case: "Admin" is refused, "admin1" is not.
  if (blocked.has(trimmed.toLowerCase())) return { ok: false, message: '暗号包含敏感词,请换一个' };
  return { ok: true, trimmed };
}

export function secretCodeStatusText(
  code: Pick<SecretCode, 'status' | 'last_searched_at' | 'takedown_reason' | 'takedown_admin_note'>,
  now: number,
): string {
  const { status, last_searched_at, takedown_reason, takedown_admin_note: note } = code;
  if (status === 'active') {
    // Only full days count: a search 2.5 days ago gives 2 idle days, so 28 are left. A search time
    // ahead of `now` counts as no idle time, and the result stops at 0.
    const idleDays = Math.floor(Math.max(0, now - last_searched_at) / daySeconds);
    return `${Math.max(0, lifeDays - idleDays)} 天后失效`;
  }
  if (takedown_reason === 'expired') return '30 天无搜索 · 自动下架';
  if (takedown_reason === 'admin_takedown') return note ? `管理员下架 · ${note}` : '管理员下架';
  return '已下架';
}
