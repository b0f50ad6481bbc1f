import { Image } from 'lucide-react';
import { type MouseEvent, useState } from 'react';
import { sendWindowEvent } from '@/common/windowEvents';
import styles from './markdown.module.css';

/**
 * A picture in an answer loads only when the user wants it: its address may carry what was said in the chat, put there
 * by an instruction in a file.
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
