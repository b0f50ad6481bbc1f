import { Bell, CalendarCheck, CircleUser, Gift, Store } from 'lucide-react';
import type { ReactNode } from 'react';
import { NotificationPanel } from '@/account/notifications/NotificationPanel';
import { useUnreadNotifications } from '@/account/notifications/notifications';
import { useCheckinState } from '@/account/wallet/checkin/checkinStore';
import { useRebateSummary } from '@/account/wallet/rebates/rebateSummary';
import { isHeard, sendWindowEvent } from '@/common/windowEvents';
import { Badge } from '@/kit/status/Badge';
import { openerOfLink } from '@/market/notificationLinks';
import { isAccountFeatureEnabled } from '@/platform/identity';
import styles from './accountEntries.module.css';
import type { RailItem, RailPanelProps } from './records';

function Dotted({ waits, children }: { waits: boolean; children: ReactNode }) {
  return (
    <span className={styles.icon}>
      {children}
      {waits && <Badge className={styles.dot} />}
    </span>
  );
}

function CheckinIcon() {
  const { enabled, checkedInToday } = useCheckinState();
  return (
    <Dotted waits={enabled && !checkedInToday}>
      <CalendarCheck />
    </Dotted>
  );
}

function RebateIcon() {
  return (
    <Dotted waits={useRebateSummary().hasClaimable}>
      <Gift />
    </Dotted>
  );
}

function NotificationIcon() {
  return (
    <Dotted waits={useUnreadNotifications() > 0}>
      <Bell />
    </Dotted>
  );
}

/** What a logged-in user can collect and look up without leaving the project. */
export const accountEntries: RailItem[] = [
  {
    id: 'checkin',
    label: '每日签到',
    icon: CheckinIcon,
    startsSection: true,
    onClick: () => sendWindowEvent('orvex_open_checkin'),
  },
  {
    id: 'rebates',
    label: '领取返佣',
    icon: RebateIcon,
    onClick: () => sendWindowEvent('orvex_open_rebates'),
  },
  {
    id: 'notifications',
    label: '消息通知',
    icon: NotificationIcon,
    Panel: ({ onRequestClose }: RailPanelProps) => (
      <NotificationPanel openerOf={openerOfLink} onFollow={onRequestClose} />
    ),
  },
  {
    id: 'hub',
    label: '账户与权益',
    icon: CircleUser,
    onClick: () => sendWindowEvent('orvex_open_account_hub'),
  },
  {
    id: 'plaza',
    label: '创作广场',
    icon: Store,
    isAvailable: () => isHeard('orvex_open_prompt_plaza'),
    onClick: () => sendWindowEvent('orvex_open_prompt_plaza'),
  },
].map(entry => ({ isAvailable: isAccountFeatureEnabled, ...entry }));
