import { ChevronDown, LogOut, Settings, Wallet } from 'lucide-react';
import { useState } from 'react';
import type { AccountUser } from '@/account/records';
import { userService } from '@/account/userService';
import { sendWindowEvent } from '@/common/windowEvents';
import { DropdownMenu } from '@/kit/overlays/DropdownMenu';
import styles from './titleBar.module.css';

/** The logged-in user, and what they can do with their account. */
export function AccountMenu({ user }: { user: AccountUser }) {
  const [anchor, setAnchor] = useState<HTMLButtonElement | null>(null);
  const [open, setOpen] = useState(false);
  const name = user.display_name || user.username || 'Tavrel用户';
  return (
    <>
      <button
        ref={setAnchor}
        type="button"
        className={styles.account}
        title={`${name} · 用户信息`}
        aria-haspopup="menu"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      >
        <span className={styles.avatar} aria-hidden>
          {[...name][0]?.toUpperCase()}
        </span>
        <span className={styles.userName}>{name}</span>
        <ChevronDown size={12} aria-hidden />
      </button>
      <DropdownMenu
        open={open}
        onClose={() => setOpen(false)}
        anchorEl={anchor}
        gap={10}
        items={[
          { key: 'id', label: `账号 ID ${user.apiId}`, header: true },
          {
            key: 'topup',
            label: '充值',
            icon: <Wallet />,
            onSelect: () => sendWindowEvent('orvex_open_topup'),
          },
          {
            key: 'settings',
            label: '设置',
            icon: <Settings />,
            onSelect: () => sendWindowEvent('orvex_open_settings'),
          },
          {
            key: 'logout',
            label: '退出登录',
            icon: <LogOut />,
            onSelect: () => void userService.logout(),
          },
        ]}
      />
    </>
  );
}
