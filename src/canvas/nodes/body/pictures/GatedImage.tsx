import { type ImgHTMLAttributes, useState } from 'react';
import { useImageDecodeGate } from '@/storage/media/decoding/useImageDecodeGate';
import styles from './pictures.module.css';

/** A picture that fills its box once it may be decoded. Until another address has its turn, the last one stays. */
export function GatedImage({ src, onLoad, onError, ...rest }: ImgHTMLAttributes<HTMLImageElement>) {
  const { showImage, onSettled } = useImageDecodeGate(src);
  const [admitted, setAdmitted] = useState(showImage ? src : undefined);
  if (showImage && admitted !== src) setAdmitted(src);
  if (!admitted) return null;
  return (
    <img
      alt=""
      decoding="async"
      draggable={false}
      className={styles.picture}
      {...rest}
      src={admitted}
      onLoad={event => {
        onSettled();
        onLoad?.(event);
      }}
      onError={event => {
        onSettled();
        onError?.(event);
      }}
    />
  );
}
