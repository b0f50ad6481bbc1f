import type { ReactNode } from 'react';
import { Tooltip } from '@/kit/overlays/Tooltip';
import { useDisplayMediaUrl } from '@/storage/media/sync/useSyncedMediaSource';
import { isDockedLeft, useConsoleLayout } from '../../shell/layout';
import { useDragKind } from '../drag/dragData';
import type { ConsoleReferenceItem } from '../records';
import { describeItem } from './MediaFace';
import styles from './thumb.module.css';

export function LargePreview({ item }: { item: Pick<ConsoleReferenceItem, 'previewUrl' | 'displayName'> }) {
  const src = useDisplayMediaUrl(item.previewUrl);
  return (
    <span className={styles.preview}>
      <img src={src} alt="" />
      <span>{item.displayName}</span>
    </span>
  );
}

/** Names the medium under the pointer, and shows a picture larger. */
export function MediaTip({ item, children }: { item: ConsoleReferenceItem; children: ReactNode }) {
  const isDragging = useDragKind() !== undefined;
  // The docked console has no room above its thumbnails, and their names right under them.
  const place = useConsoleLayout(isDockedLeft) ? ({ placement: 'bottom', gap: 28 } as const) : {};
  const content = item.kind === 'image' ? <LargePreview item={item} /> : describeItem(item);
  return (
    <Tooltip delay={300} {...place} content={isDragging ? null : content}>
      {children}
    </Tooltip>
  );
}
