/*
 * Small pieces that stand in for a picture or lie on top of one: a box with icon and text, its
 * audio form, and a badge for the duration. They share `durationLabel`, and leave the duration out
 * when it gives no text.
 */
import { AudioLines, type LucideIcon } from 'lucide-react';
import { durationLabel } from '@/common/durationLabel';
import { mediaKindLabels } from '@/common/mediaTypes';
import styles from './mediaPreview.module.css';

interface MediaPlaceholderProps {
  icon: LucideIcon;
  label: string;
  /** In seconds. */
  duration?: number;
  variant: 'muted' | 'bordered';
}

/**
 * Label and duration are joined by a dot, and `filter(Boolean)` drops an empty part, so without a
 * duration text the label stands alone with no dot after it.
 */
export function MediaPlaceholder({ icon: Icon, label, duration, variant }: MediaPlaceholderProps) {
  return (
    <div className={styles.placeholder} data-variant={variant}>
      <Icon size={20} strokeWidth={1.5} aria-hidden />
      <span>{[label, durationLabel(duration)].filter(Boolean).join(' · ')}</span>
    </div>
  );
}

export function AudioPlaceholder({ duration }: { duration?: number }) {
  return (
    <MediaPlaceholder
      icon={AudioLines}
      label={mediaKindLabels.audio}
      duration={duration}
      variant="bordered"
    />
  );
}

export function DurationBadge({ duration }: { duration?: number }) {
  const label = durationLabel(duration);
  // When the label is empty or undefined, that value itself is returned, and React draws nothing
  // for it.
  return label && <span className={styles.duration}>{label}</span>;
}
