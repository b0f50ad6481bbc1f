import { Bell } from 'lucide-react';
import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { Popover } from '@/kit/overlays/Popover';
import { Badge } from '@/kit/status/Badge';
import { type NotificationLinks, NotificationPanel } from './NotificationPanel';
import { useUnreadNotifications } from './notifications';

export function NotificationBell({ openerOf }: NotificationLinks) {
  const [anchor, setAnchor] = useState<HTMLButtonElement | null>(null);
  const [open, setOpen] = useState(false);
  const unreadCount = useUnreadNotifications();
  function closingOpenerOf(link: string) {
    const follow = openerOf?.(link);
    return (
      follow &&
      (() => {
        setOpen(false);
        follow();
      })
    );
  }
  return (
    <>
      <Button
        ref={setAnchor}
        variant="ghost"
        size="sm"
        iconLeft={<Bell />}
        title="消息通知"
        aria-haspopup="dialog"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      >
        消息
        {unreadCount > 0 && <Badge status="err" count={unreadCount} max={99} />}
      </Button>
      <Popover
        open={open}
        onClose={() => setOpen(false)}
        anchorEl={anchor}
        placement="bottom"
        align="start"
        gap={8}
      >
        <NotificationPanel openerOf={closingOpenerOf} />
      </Popover>
    </>
  );
}
