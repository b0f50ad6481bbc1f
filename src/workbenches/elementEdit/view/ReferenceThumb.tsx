import { sendWindowEvent } from '@/common/windowEvents';
import { Tooltip } from '@/kit/overlays/Tooltip';
import { useSmallPicture } from '@/storage/media/useSmallPicture';
import styles from './elementEdit.module.css';

/** A small reference picture, which is enlarged under the pointer and opens on a click. */
export function ReferenceThumb({ image }: { image: string }) {
  const src = useSmallPicture(image);
  return (
    <Tooltip content={<img className={styles.preview} src={src} alt="" />}>
      <button
        type="button"
        aria-label="查看参考图"
        className={styles.thumb}
        onClick={() => sendWindowEvent('orvex_open_lightbox', { imageUrl: image })}
      >
        <img src={src} alt="" />
      </button>
    </Tooltip>
  );
}
