import { Boxes } from 'lucide-react';
import type { ButtonHTMLAttributes } from 'react';
import { AssetImageThumb } from '../../mentions/thumbs';
import styles from './dialogs.module.css';

interface ImageCardProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  url: string | undefined;
  name: string;
}

/** A picture with its name, to be chosen from a grid. */
export function ImageCard({ url, name, ...button }: ImageCardProps) {
  return (
    <button type="button" className={styles.card} {...button}>
      <span className={styles.picture}>{url ? <AssetImageThumb url={url} /> : <Boxes size={20} />}</span>
      <span className="cx-cut">{name}</span>
    </button>
  );
}
