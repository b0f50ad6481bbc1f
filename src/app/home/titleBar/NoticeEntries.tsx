/*
 * Shows the announcements entry with its unread count and, for a signed-in user, the notification
 * bell. The drawer opens from the entry and hands a chosen picture to a viewer that is rendered
 * beside it, not inside it.
 */
import { Megaphone } from 'lucide-react';
import { Suspense, useState } from 'react';
import { useUnreadAnnouncementCount } from '@/account/announcements/announcements';
import { useAuthState } from '@/account/authState';
import { NotificationBell } from '@/account/notifications/NotificationBell';
import { LateDialogFailure } from '@/kit/late/LateFailure';
import { latePart } from '@/kit/late/latePart';
import { Badge } from '@/kit/status/Badge';
import { openerOfLink } from '@/market/notificationLinks';
import { usePictureViewer } from '../../account/usePictureViewer';
import { BarEntry } from './BarEntry';

const AnnouncementDrawer = latePart(
  async () => (await import('@/account/announcements/AnnouncementDrawer')).AnnouncementDrawer,
  LateDialogFailure,
);

/** What the product tells everybody, and what the marketplace tells this user. */
export function NoticeEntries() {
  // Selects the id alone, so other changes to the user don't by themselves render this again. It
  // also keys the bell: another account gets a new one, with no state carried over.
  const accountId = useAuthState(state => state.currentUser?.apiId);
  const unread = useUnreadAnnouncementCount();
  // At 0 openings the drawer isn't rendered. Closing keeps the count, and reopening raises it,
  // which mounts a new drawer.
  const [{ open, openings }, setDrawer] = useState({ open: false, openings: 0 });
  const { showPicture, viewer } = usePictureViewer();
  return (
    <>
      <BarEntry
        iconLeft={<Megaphone />}
        title="查看公告"
        onClick={() => setDrawer({ open: true, openings: openings + 1 })}
      >
        公告
        {unread > 0 && <Badge status="err" count={unread} max={99} />}
      </BarEntry>
      {accountId !== undefined && <NotificationBell key={accountId} openerOf={openerOfLink} />}
      {openings > 0 && (
        <Suspense key={openings}>
          <AnnouncementDrawer
            open={open}
            onClose={() => setDrawer({ open: false, openings })}
            onImage={showPicture}
          />
        </Suspense>
      )}
      {viewer}
    </>
  );
}
