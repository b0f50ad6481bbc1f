import { errorMessage } from '@/common/errors';
import { announceBalanceChange } from '../balance/credits';
import { formatYuan } from '../currency';
import { type Reward, secretCodeApi } from './secretCodeApi';

export interface ResultLine {
  text: string;
  tone: 'success' | 'neutral' | 'error';
}

const secretCodeShape = /^[\p{Script=Han}A-Za-z\d]{5,10}$/u;

export function promoRoute(input: string, secretCodesOn: boolean) {
  const value = input.trim();
  if (!value) return undefined;
  return { kind: secretCodesOn && secretCodeShape.test(value) ? 'secret_code' : 'redeem', value } as const;
}

/** Searches a secret code or redeems a code, whichever the input is, and answers what to show. */
export async function submitPromoCode(
  input: string,
  secretCodesOn: boolean,
): Promise<{ line?: ResultLine; rewards?: Reward[] }> {
  const say = (tone: ResultLine['tone'], text: string) => ({ line: { tone, text } });
  const route = promoRoute(input, secretCodesOn);
  if (!route) return say('neutral', secretCodesOn ? '请输入暗号或兑换码' : '请输入兑换码');
  try {
    if (route.kind === 'redeem') {
      // After a failure too: the code may have been credited although the answer was lost.
      const quota = await secretCodeApi.redeem(route.value).finally(announceBalanceChange);
      return say('success', `兑换成功，到账 ${formatYuan(quota)}`);
    }
    const { rewards, result, message = '', inviter } = await secretCodeApi.search(route.value);
    if (rewards?.length) return { rewards };
    if (result !== 'bound') return say('neutral', message);
    return say(
      'success',
      inviter?.display_name ? `${message} · 已绑定上级 ${inviter.display_name}` : message,
    );
  } catch (error) {
    return say('error', errorMessage(error, '操作失败，请稍后重试'));
  }
}
