import {
  CalendarCheck,
  ChevronDown,
  CircleUser,
  Coins,
  Gift,
  LogOut,
  Settings,
  ShieldCheck,
  Wallet,
} from 'lucide-react';
import { useState } from 'react';
import type { AccountUser } from '@/account/records';
import { userService } from '@/account/userService';
import { useAccountSummary } from '@/account/wallet/balance/accountSummary';
import { useCheckinState } from '@/account/wallet/checkin/checkinStore';
import { PromoCodeBox } from '@/account/wallet/codes/PromoCodeBox';
import { useSecretCodeEnabled, useSecretCodeUnread } from '@/account/wallet/codes/secretCodeState';
import { formatYuan } from '@/account/wallet/currency';
import { useRebateSummary } from '@/account/wallet/rebates/rebateSummary';
import { sendWindowEvent } from '@/common/windowEvents';
import { DropdownMenu } from '@/kit/overlays/DropdownMenu';
import type { MenuItem } from '@/kit/overlays/MenuList';
import { Badge } from '@/kit/status/Badge';
import { platformHost } from '@/platform/platformHost';
import styles from './titleBar.module.css';

function useMenuItems(
  user: AccountUser,
  claimableQuota: number,
  { balanceQuota, loading }: ReturnType<typeof useAccountSummary>,
): MenuItem[] {
  const checkin = useCheckinState();
  const items: (MenuItem | false)[] = [
    { key: 'id', label: `账号 ID ${user.apiId}`, header: true },
    {
      key: 'balance',
      label: '余额',
      icon: <Coins />,
      hint: balanceQuota !== null ? formatYuan(balanceQuota) : loading ? '查询中…' : '—',
      onSelect: () => sendWindowEvent('orvex_open_account_hub', { section: 'wallet' }),
    },
    platformHost.capabilities.payments && {
      key: 'topup',
      label: '充值',
      icon: <Wallet />,
      onSelect: () => sendWindowEvent('orvex_open_topup'),
    },
    {
      key: 'checkin',
      label: '每日签到',
      icon: <CalendarCheck />,
      hint: checkin.enabled ? (checkin.checkedInToday ? '已签到' : '待签到') : undefined,
      onSelect: () => sendWindowEvent('orvex_open_checkin'),
    },
    {
      key: 'rebates',
      label: '领取返佣',
      icon: <Gift />,
      hint: claimableQuota > 0 ? formatYuan(claimableQuota) : undefined,
      onSelect: () => sendWindowEvent('orvex_open_rebates'),
    },
    { key: 'afterMoney', separator: true },
    {
      key: 'hub',
      label: '账户与权益',
      icon: <CircleUser />,
      onSelect: () => sendWindowEvent('orvex_open_account_hub'),
    },
    {
      key: 'security',
      label: '账号安全',
      icon: <ShieldCheck />,
      onSelect: () => sendWindowEvent('orvex_open_account_security'),
    },
    {
      key: 'settings',
      label: '设置',
      icon: <Settings />,
      onSelect: () => sendWindowEvent('orvex_open_settings'),
    },
    { key: 'beforeLogout', separator: true },
    { key: 'logout', label: '退出登录', icon: <LogOut />, onSelect: () => void userService.logout() },
  ];
  return items.filter(item => item !== false);
}

/** The logged-in user, the box for their codes, and what they can do with their account. */
export function AccountMenu({ user }: { user: AccountUser }) {
  const [anchor, setAnchor] = useState<HTMLButtonElement | null>(null);
  const [open, setOpen] = useState(false);
  const secretCodeEnabled = useSecretCodeEnabled();
  const { unread } = useSecretCodeUnread(secretCodeEnabled);
  const { hasClaimable, claimableTotal } = useRebateSummary();
  const summary = useAccountSummary();
  const items = useMenuItems(user, claimableTotal, summary);
  const name = user.display_name || user.username || 'Tavrel用户';
  const news = [unread > 0 && '暗号推广有未读', hasClaimable && '有待领取返佣'].filter(Boolean);
  return (
    <>
      <PromoCodeBox secretCodeEnabled={secretCodeEnabled} />
      <button
        ref={setAnchor}
        type="button"
        className={styles.account}
        title={[name, '用户信息（账户 / 余额 / 设置）', ...news].join(' · ')}
        aria-haspopup="menu"
        aria-expanded={open}
        onClick={() => {
          // A payment may have arrived long after its dialog was closed.
          if (!open) summary.reload();
          setOpen(!open);
        }}
      >
        <span className={styles.avatar} aria-hidden>
          {[...name][0]?.toUpperCase()}
        </span>
        <span className={styles.userName}>{name}</span>
        {news.length > 0 && <Badge />}
        <ChevronDown size={12} aria-hidden />
      </button>
      <DropdownMenu
        open={open}
        onClose={() => setOpen(false)}
        anchorEl={anchor}
        gap={10}
        minWidth={220}
        items={items}
      />
    </>
  );
}
