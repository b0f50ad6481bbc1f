import { isAskingToLogIn, openLogin } from '@/account/login/askToLogIn';
import { sendWindowEvent } from '@/common/windowEvents';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import type { FailureWords, WayOut } from '@/kit/neighbours';
import { platformHost } from '@/platform/platformHost';
import { failureOf, mayBeCharged, type Payer } from '../transport/failure';
import { humanizeErrorText } from './errorText';

const settingsOf = { aliyun: 'alibaba', ark: 'volcengine' } as const;

/** The one place where the user can mend a failure, or see what it has cost. Takes what was thrown, or its text. */
export function wayOutOf(error: unknown, payer: Payer = failureOf(error).payer): WayOut | undefined {
  const { cause, mayBeCharged } = failureOf(error);
  if (payer !== 'account') {
    const isKey = cause === 'login' || cause === 'ownKey';
    // A browser pays with the account alone, and its settings have no field for a key.
    if (mayBeCharged || !isKey || platformHost.kind === 'web') return undefined;
    const provider = settingsOf[payer];
    return { label: '设置', go: () => sendWindowEvent('orvex_open_settings', { tab: 'api', provider }) };
  }
  if (mayBeCharged) {
    const go = () => sendWindowEvent('orvex_open_account_hub', { section: 'wallet', tab: 'log' });
    return { label: '消费记录', go };
  }
  if (cause === 'login') return { label: '登录', go: openLogin };
  const canPay = cause === 'money' && platformHost.capabilities.payments;
  return canPay ? { label: '充值', go: () => sendWindowEvent('orvex_open_topup') } : undefined;
}

export const confirmOrderingAgain = (): Promise<boolean> =>
  confirmDialog({
    title: '重新提交？',
    message: '上次提交没有收到结果，可能已经扣费。重新提交会再次扣费。',
    confirmLabel: '重新提交',
  });

/** Asks first where nobody knows whether the failed order was charged. */
export const mayOrderAgain = async (error: unknown): Promise<boolean> =>
  !mayBeCharged(error) || confirmOrderingAgain();

export const wordFailure = (error: unknown): FailureWords | undefined =>
  isAskingToLogIn() && failureOf(error).cause === 'login'
    ? undefined
    : { text: humanizeErrorText(error), wayOut: wayOutOf(error), mayBeCharged: mayBeCharged(error) };
