import { ChevronLeft, ChevronRight, Megaphone, X } from 'lucide-react';
import { useEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { TogglePill } from '@/kit/controls/TogglePill';
import { useDialog } from '@/kit/overlays/useDialog';
import { Badge } from '@/kit/status/Badge';
import { EmptyState } from '@/kit/status/EmptyState';
import { zLayers } from '@/kit/zLayers';
import { AnnouncementArticle } from './AnnouncementArticle';
import {
  type Announcement,
  announcementTypes,
  fetchAnnouncements,
  labelOfType,
  log,
  markRead,
  sendViewMark,
  useReadIds,
} from './announcements';
import styles from './drawer.module.css';
import { useDrawerWidth } from './useDrawerWidth';

const filters = Object.entries({ all: '全部', ...announcementTypes });

/** A load that fails leaves the list as it was. */
function useAnnouncements(type: string) {
  const [loaded, setLoaded] = useState({ type: '', list: [] as Announcement[] });
  useEffect(() => {
    let isLatest = true;
    void fetchAnnouncements(type)
      .catch(error => log.warn('获取公告失败:', error))
      .then(list => isLatest && setLoaded(last => ({ type, list: list ?? last.list })));
    return () => {
      isLatest = false;
    };
  }, [type]);
  return { list: loaded.list, isLoading: loaded.type !== type };
}

function Facts({ type, created_at }: Announcement) {
  return (
    <span className={`cx-row ${styles.facts}`}>
      <span className={styles.tag} data-type={type}>
        {labelOfType(type)}
      </span>
      {new Date(created_at).toLocaleDateString('zh-CN')}
    </span>
  );
}

interface DrawerProps {
  open: boolean;
  onClose(): void;
  onImage(address: string): void;
}

/** Every announcement, at the window's left edge. To be mounted anew for each opening. */
export function AnnouncementDrawer({ open, onClose, onImage }: DrawerProps) {
  const [type, setType] = useState('all');
  const [detail, setDetail] = useState<Announcement>();
  const { list, isLoading } = useAnnouncements(type);
  const read = useReadIds();
  const { width, grip } = useDrawerWidth();
  const back = () => setDetail(undefined);
  const { phase, panelRef } = useDialog({ open, onClose: detail ? back : onClose, exitMs: 280 });
  if (phase === 'closed') return null;

  function show(announcement: Announcement) {
    setDetail(announcement);
    markRead(announcement);
    sendViewMark(announcement);
  }
  const unread = list.filter(({ id }) => !read.has(id)).length;
  const rows = list.map(one => (
    <button key={one.id} type="button" className={`cx-frame ${styles.row}`} onClick={() => show(one)}>
      <span className={styles.rowTitle}>
        {!read.has(one.id) && <span role="img" aria-label="未读" className={styles.dot} />}
        {Boolean(one.is_pinned) && '📌 '}
        {one.title}
      </span>
      <Facts {...one} />
      <ChevronRight size={14} aria-hidden />
    </button>
  ));
  return createPortal(
    <div className={styles.layer} data-shown={phase === 'open'} style={{ zIndex: zLayers.MODAL }}>
      <div className={styles.scrim} aria-hidden onClick={onClose} />
      <div
        ref={panelRef}
        role="dialog"
        aria-modal
        aria-label="公告中心"
        tabIndex={-1}
        className={styles.drawer}
        style={{ width }}
      >
        <header>
          {detail ? (
            <Button variant="ghost" size="sm" iconLeft={<ChevronLeft />} autoFocus onClick={back}>
              返回
            </Button>
          ) : (
            <h2>公告中心 {unread > 0 && <Badge tone="status" status="err">{`${unread} 条未读`}</Badge>}</h2>
          )}
          <IconButton label="关闭" onClick={onClose}>
            <X size={16} />
          </IconButton>
        </header>
        {detail ? (
          <div className={styles.pane}>
            <h3>{detail.title}</h3>
            <Facts {...detail} />
            <AnnouncementArticle content={detail.content} onImage={onImage} />
          </div>
        ) : (
          <div className={styles.pane}>
            <div className="cx-row">
              {filters.map(([value, label]) => (
                <TogglePill key={value} active={value === type} onClick={() => setType(value)}>
                  {label}
                </TogglePill>
              ))}
            </div>
            {isLoading || rows.length === 0 ? (
              <EmptyState size="sm" icon={<Megaphone />} title={isLoading ? '加载中…' : '暂无公告'} />
            ) : (
              rows
            )}
          </div>
        )}
        <div className={styles.grip} title="拖拽调整宽度，双击复位默认" {...grip} />
      </div>
    </div>,
    document.body,
  );
}
