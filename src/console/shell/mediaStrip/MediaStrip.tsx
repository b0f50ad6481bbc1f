import { History } from 'lucide-react';
import { useState } from 'react';
import { useShallow } from 'zustand/shallow';
import { mediaKindLabels } from '@/common/mediaTypes';
import { Button } from '@/kit/controls/Button';
import { coversCanvas } from '@/kit/covers/covers';
import { clearRecentClicks, focusNode } from '../../references/pool/actions';
import { mediaKinds } from '../../references/selection/kinds';
import { useReferences } from '../../references/store';
import { kindIcons } from '../../references/strip/MediaFace';
import { useCanvasMedia } from './canvasMedia';
import styles from './shelf.module.css';
import { ThumbList } from './ThumbList';

/** Previews of what was clicked last and of the canvas's media, one kind at a time. */
export function MediaStrip() {
  const recent = useReferences(references => references.recentClickItems);
  const media = useCanvasMedia(useShallow(lists => ({ ...lists })));
  const [openId, setOpenId] = useState<string | null>(null);
  const tabs = [
    { id: 'backup', label: '最近', Icon: History, items: recent },
    ...mediaKinds.map(kind => ({
      id: kind,
      label: mediaKindLabels[kind],
      Icon: kindIcons[kind],
      items: media[kind],
    })),
  ].filter(tab => tab.items.length > 0);
  const open = tabs.find(tab => tab.id === openId);
  if (openId && !open) setOpenId(null);
  if (tabs.length === 0) return null;
  return (
    <div ref={coversCanvas('strip')} className={styles.mediaStrip} data-media-strip="true">
      {open && (
        <div key={open.id} className={styles.drawer}>
          <ThumbList items={open.items} size={56} dragKind="strip" onPick={item => focusNode(item.nodeId)} />
          {open.id === 'backup' && (
            <Button variant="ghost" size="sm" title="清除最近点击" onClick={clearRecentClicks}>
              清除
            </Button>
          )}
        </div>
      )}
      <div className={styles.tabs}>
        {tabs.map(({ id, label, Icon, items }) => (
          <button
            key={id}
            type="button"
            title={id === openId ? '缩回' : '展开'}
            aria-expanded={id === openId}
            onClick={() => setOpenId(id === openId ? null : id)}
          >
            <Icon size={13} aria-hidden />
            {label}
            <small>{items.length}</small>
          </button>
        ))}
      </div>
    </div>
  );
}
