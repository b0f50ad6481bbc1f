import { Suspense, useEffect, useState } from 'react';
import { wait } from '@/common/async';
import { Button } from '@/kit/controls/Button';
import { closesAtScrim, GlobalModal } from '@/kit/dialogs/GlobalModal';
import { latePart } from '@/kit/late/latePart';
import { isAnyModalOpen } from '@/kit/overlays/overlayStack';
import { type Announcement, fetchPopupAnnouncement, log, markRead, useReadIds } from './announcements';

const AnnouncementArticle = latePart(async () => (await import('./AnnouncementArticle')).AnnouncementArticle);

const autoShowDelayMs = 1200;

/** Shows the current pop-up announcement once on each device, unless the user is busy with a dialog. */
export function AnnouncementPopup({ onImage }: { onImage(address: string): void }) {
  const [announcement, setAnnouncement] = useState<Announcement>();
  const [open, setOpen] = useState(true);
  useEffect(() => {
    async function load() {
      const found = await fetchPopupAnnouncement();
      if (!found || useReadIds.getState().has(found.id)) return;
      await wait(autoShowDelayMs);
      if (!isAnyModalOpen()) setAnnouncement(found);
    }
    load().catch(error => log.warn('获取弹窗公告失败:', error));
  }, []);
  if (!announcement) return null;

  const close = () => {
    setOpen(false);
    markRead(announcement);
  };
  return (
    <Suspense>
      <GlobalModal
        open={open}
        onClose={close}
        title={`📢 ${announcement.title}`}
        width={460}
        scrimClosable={closesAtScrim.annPopup}
        footer={<Button onClick={close}>关闭</Button>}
      >
        <AnnouncementArticle content={announcement.content} onImage={onImage} />
      </GlobalModal>
    </Suspense>
  );
}
