/*
 * Walks a user through binding a phone and closing accounts that hold the number. One view state
 * picks the content: binding, the user's own overview, verifying another account, or the verified
 * account. Verification supplies an overview together with a ticket, and AccountCard's
 * confirmation spends that ticket. Both ways of closing an account end in settle, which decides on
 * the next view.
 */
import { type ReactNode, useState } from 'react';
import type { AccountVerification } from '@/common/bridge/accountApi';
import type { HostResult } from '@/common/results';
import { Button } from '@/kit/controls/Button';
import { toast } from '@/kit/dialogs/toast';
import { Modal } from '@/kit/overlays/Modal';
import { Banner } from '@/kit/status/Banner';
import { platformHost } from '@/platform/platformHost';
import { useAuthState } from '../authState';
import { neighbours } from '../neighbours';
import { useLoader } from '../useLoader';
import { userService } from '../userService';
import { AccountCard } from './AccountCard';
import { accountInspectService } from './accountInspectService';
import { PhoneBinding } from './PhoneBinding';
import styles from './security.module.css';
import { Verification } from './Verification';

/**
 * The ticket lives inside the 'verified' view alone, so leaving that view drops it along with the
 * overview it belongs to.
 */
type View =
  /** `reason`: why the site wants a fresh proof. */
  | { name: 'binding' | 'overview' | 'verifying'; reason?: string }
  | { name: 'verified'; verification: AccountVerification };

const titles = {
  binding: '绑定手机号',
  overview: '当前账号概览',
  verifying: '查询其他账号',
  verified: '账号概览',
};

/** This dialog also opens over a project. In a browser, nothing of the account may stay on screen. */
async function logOut() {
  const { success } = await userService.logout();
  // After a failed logout the user is still logged in, so the page stays as it is.
  if (success && platformHost.kind === 'web') neighbours.reloadPage();
}

function OwnOverview(card: { onDeactivate(): Promise<void>; action: ReactNode }) {
  const { data: answer, loading, reload } = useLoader(accountInspectService.selfOverview);
  if (loading) return <p className={styles.hint}>正在加载账号信息…</p>;
  // A failed request gives an empty overview: the card shows dashes, and the banner above it
  // offers another try.
  const overview = answer?.success ? answer.data : {};
  return (
    <>
      {!overview.self && (
        <Banner variant="err" onRetry={reload}>
          {answer?.message || '账号信息加载失败'}
        </Banner>
      )}
      <AccountCard isCurrent overview={overview} {...card} />
      <p className={styles.hint}>
        <b>不确定该留哪个号？</b>
        可先「查询其他账号」查看各账号的余额和邀请数据（无需登录），确定后回来注销不需要的账号。注销会自动释放该账号的手机/微信/邮箱绑定，可再绑到新账号。
      </p>
    </>
  );
}

interface SecurityDialogProps {
  open: boolean;
  /** Missing when the site insists on a phone number: the only way out is to log out. */
  onClose?(): void;
}

/** Binds a phone, and sorts out which of a user's accounts is to keep it. */
export function SecurityDialog({ open, onClose }: SecurityDialogProps) {
  const user = useAuthState(state => state.currentUser);
  const [view, setView] = useState<View>({ name: 'binding' });
  // Stands after the hooks, since the user can disappear while the dialog is mounted, for instance
  // on logout.
  if (!user) return null;

  // Handles the outcome of either deletion. A demand for a fresh proof is checked before success,
  // since it leads to the verification view with a reason instead of an error toast. wasCurrent
  // matters only after a success: it chooses between ending this login and returning to the
  // binding view, where the freed number can be tried again.
  async function settle({ success, code, message }: HostResult, wasCurrent: boolean) {
    if (code === 'REAUTH_REQUIRED') {
      return setView({ name: 'verifying', reason: `${message || '需要重新验证'}。请验证要注销的账号。` });
    }
    if (!success) {
      toast.error(message || '注销失败');
      // A ticket is good for one try.
      if (view.name === 'verified') setView({ name: 'verifying' });
      return;
    }
    toast.success(wasCurrent ? '账号已注销，绑定已释放，请重新登录' : '账号已注销，绑定已释放');
    if (wasCurrent) await userService.finishDeletedAccount();
    else setView({ name: 'binding' });
  }
  // The answer itself says whether the closed account was the current one. The comparison of ids
  // further down only sets the card's wording.
  async function deactivate(ticket: string) {
    const answer = await accountInspectService.deactivate(ticket);
    await settle(answer, answer.success && answer.selfDeactivated);
  }

  // Replaces the whole view, so a reason from an earlier demand for proof disappears as well.
  const goTo = (name: 'binding' | 'overview' | 'verifying', label: string) => (
    <Button variant="secondary" onClick={() => setView({ name })}>
      {label}
    </Button>
  );
  // Shared by both cards, so another account can be looked up from the user's own overview or
  // straight after a verified one.
  const inspectOther = goTo('verifying', '查询其他账号 →');
  const footer = (
    <>
      {!onClose && (
        <Button variant="ghost" onClick={logOut}>
          退出登录
        </Button>
      )}
      {view.name === 'binding' ? goTo('overview', '当前账号概览 →') : goTo('binding', '← 返回绑定')}
    </>
  );
  // Without onClose, the modal's attempts to close do nothing and its close button gets the hidden
  // style. The logout button in the footer appears under the same condition.
  return (
    <Modal
      open={open}
      onClose={() => onClose?.()}
      classNames={{ close: onClose ? undefined : styles.hidden }}
      title={
        <>
          <span className={styles.crumb}>账号安全验证 / </span>
          {titles[view.name]}
        </>
      }
      width={480}
      footer={footer}
    >
      <div className="cx-stack cx-apart">
        {view.name === 'binding' && (
          <>
            {!onClose && <Banner variant="info">每个账号都需要绑定手机号，绑定后即可继续使用。</Banner>}
            <PhoneBinding user={user} onInspectOther={() => setView({ name: 'verifying' })} />
          </>
        )}
        {view.name === 'overview' && (
          <OwnOverview
            onDeactivate={async () => settle(await accountInspectService.selfDelete(), true)}
            action={inspectOther}
          />
        )}
        {view.name === 'verifying' && (
          <>
            {view.reason && <Banner variant="warn">{view.reason}</Banner>}
            <Verification onVerified={verification => setView({ name: 'verified', verification })} />
          </>
        )}
        {view.name === 'verified' && (
          <AccountCard
            overview={view.verification.overview}
            isCurrent={view.verification.overview.self?.id === user.apiId}
            onDeactivate={() => deactivate(view.verification.ticket)}
            action={inspectOther}
          />
        )}
      </div>
    </Modal>
  );
}
