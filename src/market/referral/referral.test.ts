import { expect, test } from 'vitest';
import { rebateDeadline, rebateStatus } from './centre/rebateStatus';
import { tierProgress } from './centre/tierProgress';
import { checkSecretCodeInput, secretCodeStatusText } from './codes/secretCodeRules';
import { codePlace } from './drawPoster';
import { formatQuotaMoney, ratioToPercent, restOf } from './figures';
import { arrangeInvitees } from './invitees/arrangeInvitees';

const day = 86_400;

test('quota is shown as yuan by the site’s rate, and ratios without the dust of fractions', () => {
  expect(formatQuotaMoney(500_000, { quota_per_unit: 0, usd_exchange_rate: 7.2 })).toBe('¥7.20');
  expect(formatQuotaMoney(500_000, { quota_per_unit: 500_000 })).toBe('—');
  expect([ratioToPercent(0.035), ratioToPercent(0.07005), restOf(10, 6.55)]).toEqual([3.5, 7.01, 3.45]);
});

test('a locked rebate warns in its last five days', () => {
  const locked = (seconds: number) => ({ status: 'locked', deadline: seconds, forfeited_at: 0 });
  expect(rebateStatus(locked(5 * day), 0).label).toBe('即将损失');
  expect(rebateStatus(locked(5 * day), -1).label).toBe('待解锁');
  expect(rebateStatus(locked(0), 0).label).toBe('待解锁');
  expect(rebateDeadline(locked(4.2 * day), 0)).toBe('仅剩 5 天·升档可解锁');
  expect(rebateDeadline(locked(0), 0)).toBe('—');
  expect(rebateStatus({ ...locked(0), status: 'frozen' }, 0)).toEqual({ label: 'frozen', tone: 'muted' });
});

test('the way to the next tier', () => {
  const tiers = [10, 30].map(min_invites => ({ min_invites, max_topup_count: 1 }));
  const [first, second] = tiers;
  expect(tierProgress({ tiers, current_tier: first, next_tier: second, tier_invite_count: 10 })).toEqual({
    tier: 1,
    isTop: false,
    target: 30,
    percent: 33,
    missing: 20,
  });
  expect(tierProgress({ tiers, current_tier: second, tier_invite_count: 99 })).toMatchObject({
    isTop: true,
    percent: 100,
  });
  expect(tierProgress({ tiers, next_tier: first, tier_invite_count: 1 }).tier).toBe(0);
});

test('whom an invitee has brought stands below them, and is never out of reach', () => {
  const page = [
    { user_id: 1, level: 1 },
    { user_id: 2, level: 1 },
    { user_id: 3, level: 2, direct_inviter_id: 1 },
    { user_id: 4, level: 2, direct_inviter_id: 9 },
  ];
  const shown = (...unfolded: number[]) =>
    arrangeInvitees(page, new Set(unfolded)).rows.map(({ user_id }) => user_id);
  expect(shown()).toEqual([1, 2, 4]);
  expect(shown(1)).toEqual([1, 3, 2, 4]);
  expect(arrangeInvitees(page, new Set()).withOwn).toEqual(new Set([1]));
});

test('the code’s place on a poster', () => {
  const template = { size_pct: 30, x_pct: 35, y_pct: 70 };
  expect(codePlace(template, 1080, 1920)).toEqual({ side: 324, x: 378, y: 1344, pad: 19 });
  expect(codePlace(template, 167, 100).pad).toBe(8);
});

test('which words may be a secret code, and how long one lasts', () => {
  expect(checkSecretCodeInput(' abcde ')).toEqual({ ok: true, trimmed: 'abcde' });
  const refusal = (text: string) => {
    const checked = checkSecretCodeInput(text);
    return checked.ok ? '' : checked.message;
  };
  expect(refusal('四个汉字')).toContain('长度');
  expect(refusal('四个汉字🏃')).toContain('只能包含');
  expect(refusal('ADMIN')).toContain('敏感词');

  const code = { status: 'active', last_searched_at: 0 } as const;
  expect(secretCodeStatusText(code, 29.5 * day)).toBe('1 天后失效');
  expect(secretCodeStatusText(code, 31 * day)).toBe('0 天后失效');
});
