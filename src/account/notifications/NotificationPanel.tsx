import { Bell, CheckCheck, Gift } from 'lucide-react';
import { formatRelativeTime } from '@/common/relativeTime';
import { Button } from '@/kit/controls/Button';
import { Badge } from '@/kit/status/Badge';
import { Banner } from '@/kit/status/Banner';
import { EmptyState } from '@/kit/status/EmptyState';
import type { MarketNotification } from './notifications';
import styles from './notifications.module.css';
import { useNotificationList } from './useNotificationList';

function Row({ item, onClick }: { item: MarketNotification; onClick?: () => void }) {
  return (
    <button
      type="button"
      className={styles.row}
      data-unread={!item.read_at}
      aria-disabled={!onClick}
      onClick={onClick}
    >
      {item.type === 'rebate' ? <Gift size={16} aria-hidden /> : <Bell size={16} aria-hidden />}
      <span>
        <b>{item.title}</b>
        {item.body && <span>{item.body}</span>}
        <time className="cx-fine">
          {formatRelativeTime(Date.parse(item.updated_at || item.created_at), Date.now())}
        </time>
      </span>
      {!item.read_at && <Badge />}
    </button>
  );
}

export interface NotificationLinks {
  /** How to follow a message's link. Nothing for one that leads nowhere. */
  openerOf?(link: string): (() => void) | undefined;
  /** The panel gives way to what opens. */
  onFollow?(): void;
}

/** The marketplace's messages, the newest first. */
export function NotificationPanel({ openerOf, onFollow }: NotificationLinks) {
  const list = useNotificationList();
  function clickOf(item: MarketNotification) {
    const follow = item.link ? openerOf?.(item.link) : undefined;
    if (item.read_at && !follow) return undefined;
    return () => {
      if (!item.read_at) list.read(item);
      if (follow) onFollow?.();
      follow?.();
    };
  }
  return (
    <div role="dialog" aria-label="消息通知" className={`cx-panel ${styles.panel}`}>
      <header>
        <h2>消息通知</h2>
        <Button variant="ghost" size="sm" iconLeft={<CheckCheck />} onClick={list.readAll}>
          全部已读
        </Button>
      </header>
      <div className={styles.list}>
        {list.error && (
          <Banner variant="err" onRetry={list.retry}>
            {list.error}
          </Banner>
        )}
        {list.items.map(item => (
          <Row key={item.id} item={item} onClick={clickOf(item)} />
        ))}
        {list.isLoading && <p className={`cx-fine ${styles.loading}`}>加载中…</p>}
        {!list.isLoading && !list.error && list.items.length === 0 && (
          <EmptyState size="sm" icon={<Bell />} title="暂无消息" />
        )}
        {!list.isLoading && list.hasMore && (
          <Button variant="ghost" size="sm" onClick={list.loadMore}>
            加载更多
          </Button>
        )}
      </div>
    </div>
  );
}
