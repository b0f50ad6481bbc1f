import { ImageIcon } from 'lucide-react';
import { useHoverPreview } from '@/canvas/nodes/players/useHoverPreview';
import { useSmallPicture } from '@/storage/media/useSmallPicture';
import styles from './referenceAvatar.module.css';

/** A small picture of a reference's sheet, which grows while the pointer rests on it. */
export function ReferenceAvatar({ image, name }: { image?: string; name: string }) {
  const shown = useSmallPicture(image);
  const { hoverProps, preview } = useHoverPreview(image, { delayMs: 140, size: 460, placement: 'right' });
  return (
    <span className={styles.avatar}>
      {image && shown ? (
        <img src={shown} alt={`${name} 设定图`} title="悬浮放大预览设定图" {...hoverProps} />
      ) : (
        <ImageIcon size={16} aria-hidden />
      )}
      {preview}
    </span>
  );
}
