/*
 * Shows an account's id, balance, referrals and login bindings, with a button that closes the
 * account after a confirmation. The step state drives the confirmation: undefined keeps it shut,
 * 'asking' waits for the user, and 'closing' covers the time until onDeactivate resolves. The card
 * knows nothing of how an account is closed, so it serves the current account as well as another
 * one.
 */
import { TriangleAlert } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import type { AccountOverview } from '@/common/bridge/accountApi';
import { Button } from '@/kit/controls/Button';
import { Modal } from '@/kit/overlays/Modal';
import { formatQuota, useCurrencyDisplay } from '../wallet/currency';
import { maskEmail, maskPhone } from './masking';
import styles from './security.module.css';

interface AccountCardProps {
  overview: AccountOverview;
  isCurrent: boolean;
  /** After the user has confirmed it. */
  onDeactivate(): Promise<void>;
  /** Beside the button that closes the account. */
  action: ReactNode;
}

/** What would be lost with an account, and the way to close it. */
export function AccountCard({
  overview: { self, extra },
  isCurrent,
  onDeactivate,
  action,
}: AccountCardProps) {
  const currency = useCurrencyDisplay();
  const [step, setStep] = useState<'asking' | 'closing'>();
  // A quota of 0 is a real balance and is formatted; an unknown one shows a dash.
  const money = (quota?: number) => (quota === undefined ? '-' : formatQuota(quota, currency));
  const name = self?.username || (isCurrent ? '当前账号' : '该账号');
  // The labels are the keys, and their order here is the order on screen. created_time is in
  // seconds while Date takes milliseconds, so 1_700_000_000 becomes 1_700_000_000_000; a missing
  // or zero time shows a dash.
  const facts = {
    '用户 ID': self?.id ?? '-',
    用户名: name,
    钱包余额: money(self?.quota),
    已用额度: money(self?.used_quota),
    邀请用户数: extra ? `${extra.invitee_count} 人` : '-',
    注册时间: extra?.created_time ? new Date(extra.created_time * 1000).toLocaleDateString('zh-CN') : '-',
  };
  // Without self this is no list at all, and the card shows a dash rather than claim that nothing
  // is bound. An empty phone or email makes bound falsy, which selects the unbound text.
  const bindings = self && [
    { bound: self.wechat_id && '微信 已绑定', unbound: '微信 未绑定' },
    { bound: self.phone && `手机 ${maskPhone(self.phone)}`, unbound: '手机号 未绑定' },
    { bound: self.email && `邮箱 ${maskEmail(self.email)}`, unbound: '邮箱 未绑定' },
  ];

  // No result comes back from onDeactivate, so telling the user how it went is the parent's task.
  // The confirmation closes once the promise resolves, whether or not the account was closed.
  async function deactivate() {
    setStep('closing');
    await onDeactivate();
    setStep(undefined);
  }
  // Serves the cancel button and the modal's own closing. It does nothing during 'closing', so the
  // confirmation can't vanish while the request runs.
  const cancel = () => step === 'asking' && setStep(undefined);
  const footer = (
    <>
      <Button variant="secondary" disabled={step === 'closing'} onClick={cancel}>
        取消
      </Button>
      <Button variant="danger" loading={step === 'closing'} onClick={deactivate}>
        确认注销
      </Button>
    </>
  );
  return (
    <>
      <dl className={styles.facts}>
        {Object.entries(facts).map(([label, value]) => (
          <div key={label}>
            <dt className="cx-note">{label}</dt>
            <dd>{value}</dd>
          </div>
        ))}
        <div className={styles.bindings}>
          <dt className="cx-note">登录方式绑定状态</dt>
          <dd className="cx-wrap">
            {bindings?.map(({ bound, unbound }) => (
              <span key={unbound} data-bound={Boolean(bound)}>
                {bound || unbound}
              </span>
            )) ?? '-'}
          </dd>
        </div>
      </dl>
      <div className="cx-wrap">
        <Button variant="danger" onClick={() => setStep('asking')}>
          注销此账号
        </Button>
        {action}
      </div>
      <Modal
        sub
        open={step !== undefined}
        onClose={cancel}
        title={isCurrent ? '确认注销当前账号？' : '确认注销该账号？'}
        width={420}
        footer={footer}
      >
        <div className={styles.warning}>
          <TriangleAlert size={20} aria-hidden />
          <p>
            即将注销：<b>{name}</b>
            {self && `（ID ${self.id} · 余额 ${money(self.quota)}）`}
            <br />
            账号将<b>停用</b>，绑定的<b>微信 / 手机 / 邮箱</b>等立即释放，可绑定到其他账号。
          </p>
        </div>
      </Modal>
    </>
  );
}
