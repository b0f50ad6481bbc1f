import { ImageOff } from 'lucide-react';
import { type ImgHTMLAttributes, useState } from 'react';
import './lazyImage.css';

export interface LazyImageProps extends ImgHTMLAttributes<HTMLImageElement> {
  src: string;
  alt: string;
}

/** A picture that loads when it comes into view. Its place shimmers until then, and says so when it can't be shown. */
export function LazyImage({ src, alt, className = '', ...rest }: LazyImageProps) {
  const [settled, setSettled] = useState<{ src: string; state: 'loaded' | 'failed' }>();
  const state = settled?.src === src ? settled.state : 'loading';
  if (state === 'failed') {
    return (
      <span
        role="img"
        aria-label={alt}
        title={rest.title}
        style={rest.style}
        className={`cx-image failed ${className}`}
      >
        <ImageOff size={20} aria-hidden />
      </span>
    );
  }
  return (
    <img
      {...rest}
      src={src}
      alt={alt}
      loading="lazy"
      decoding="async"
      className={`cx-image ${state} ${className}`}
      onLoad={() => setSettled({ src, state: 'loaded' })}
      onError={() => setSettled({ src, state: 'failed' })}
    />
  );
}
