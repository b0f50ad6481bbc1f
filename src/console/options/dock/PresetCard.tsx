/*
 * Draws one preset as a toggle button with its name, a cover or a line of text, and a tooltip with
 * the details. A cover that fails to load is remembered by its URL, which makes the card fall back
 * to its text.
 */
import { Check } from 'lucide-react';
import { useState } from 'react';
import { Tooltip } from '@/kit/overlays/Tooltip';
import { LazyImage } from '@/kit/status/LazyImage';
import { useDisplayMediaUrl } from '@/storage/media/sync/useSyncedMediaSource';
import { clipText } from '../clipText';
import styles from './dock.module.css';

interface PresetCardProps {
  name: string;
  description?: string;
  prompt?: string;
  imageUrl?: string;
  active: boolean;
  disabled?: boolean;
  onClick(): void;
}

/** Shows its cover, or its texts when it has none that loads. */
export function PresetCard({ name, description, prompt, imageUrl, active, ...button }: PresetCardProps) {
  const src = useDisplayMediaUrl(imageUrl);
  // Holds the URL and not a mere flag: after `a` has failed, a new source `b` is tried without any
  // reset.
  const [failedSrc, setFailedSrc] = useState<string>();
  const cover = src !== failedSrc && src;
  // Shipped presets may use their description as the prompt, so the prompt is added only where it
  // differs.
  const tip = (
    <span className={styles.tip}>
      <b>{name}</b>
      {description && <span>{description}</span>}
      {prompt && prompt !== description && <span>{clipText(prompt, 80)}</span>}
    </span>
  );
  // `button` carries `onClick` and `disabled`. It is spread first, so the attributes written after
  // it take precedence.
  return (
    <Tooltip content={tip}>
      <button
        {...button}
        type="button"
        className={styles.card}
        aria-label={name}
        aria-pressed={active}
        data-covered={cover ? true : undefined}
      >
        {cover && (
          <LazyImage src={cover} alt="" draggable={false} onErrorCapture={() => setFailedSrc(cover)} />
        )}
        <b>{name}</b>
        {!cover && <small className="cx-fine">{description || prompt}</small>}
        {active && <Check className={styles.check} aria-hidden />}
      </button>
    </Tooltip>
  );
}
