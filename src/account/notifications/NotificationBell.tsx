import { Bell } from 'lucide-react';
import { Button } from '@/kit/controls/Button';
import { Popover } from '@/kit/overlays/Popover';
import { usePopoverButton } from '@/kit/overlays/usePopoverButton';
import { Badge } from '@/kit/status/Badge';
import { type NotificationLinks, NotificationPanel } from './NotificationPanel';
import { useUnreadNotifications } from './notifications';

export function NotificationBell({ openerOf }: Pick<NotificationLinks, 'openerOf'>) {
  const { button, popover } = usePopoverButton('dialog');
  const unreadCount = useUnreadNotifications();
  return (
    <>
      <Button {...button} variant="ghost" size="sm" iconLeft={<Bell />} title="消息通知">
        消息
        {unreadCount > 0 && <Badge status="err" count={unreadCount} max={99} />}
      </Button>
      <Popover {...popover} placement="bottom" align="start" gap={8}>
        <NotificationPanel openerOf={openerOf} onFollow={popover.onClose} />
      </Popover>
    </>
  );
}
