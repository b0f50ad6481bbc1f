import { Image } from 'lucide-react';
import { type MouseEvent, useState } from 'react';
import { sendWindowEvent } from '@/common/windowEvents';
import styles from './markdown.module.css';

/**
 * A picture in an answer, which is loaded only at the user's wish. Its address may contain parts of the chat, if a file
 * has instructed the model to put them there.
 */
export function RemotePicture({ address, name }: { address?: string | Blob; name?: string }) {
  const [isLoaded, setLoaded] = useState(false);
  const label = name || '图片';
  if (typeof address !== 'string' || !address) return label;
  function click(event: MouseEvent) {
    event.preventDefault();
    event.stopPropagation();
    if (isLoaded) sendWindowEvent('orvex_open_lightbox', { imageUrl: address as string });
    else setLoaded(true);
  }
  return (
    <button
      type="button"
      className={styles.picture}
      title={isLoaded ? '点击查看大图' : `点击加载图片：${address}`}
      onClick={click}
    >
      {isLoaded ? (
        <img src={address} alt={label} referrerPolicy="no-referrer" />
      ) : (
        <>
          <Image size={12} aria-hidden /> {label}
        </>
      )}
    </button>
  );
}
