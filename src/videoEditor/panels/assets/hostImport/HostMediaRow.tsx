/*
 * Draws one item of the import list as a button with its mark, picture, name, kind and duration.
 * The row keeps no state: a click calls `onToggle`, and the new choice comes back through
 * `isSelected`.
 */
import { Check } from 'lucide-react';
import type { HostMediaItem } from '@/common/cutBridge/methods';
import { durationLabel } from '@/common/durationLabel';
import { mediaKindLabels } from '@/common/mediaTypes';
import styles from './hostImport.module.css';

interface HostMediaRowProps {
  item: HostMediaItem & { durationMs?: number };
  isSelected: boolean;
  /** Whether one row at most can be chosen. */
  single: boolean;
  onToggle: () => void;
}

export function HostMediaRow({ item, isSelected, single, onToggle }: HostMediaRowProps) {
  const kind = mediaKindLabels[item.kind];
  // Milliseconds become seconds, so 4500 is passed as 4.5, and a missing duration counts as 0.
  // When the label comes out empty, the row names the kind alone.
  const duration = durationLabel((item.durationMs ?? 0) / 1000);
  // The role follows the kind of choice, so that assistive technology announces a radio button or
  // a checkbox instead of a plain button.
  const choice = { role: single ? 'radio' : 'checkbox', 'aria-checked': isSelected };
  return (
    <button {...choice} type="button" className={styles.row} onClick={onToggle}>
      <span className={styles.mark}>{isSelected && <Check size={12} strokeWidth={3} aria-hidden />}</span>
      {item.thumbnail ? (
        <img src={item.thumbnail} alt="" draggable={false} className={styles.thumbnail} />
      ) : (
        <span className={styles.thumbnail} aria-hidden>
          {kind}
        </span>
      )}
      <span className={styles.name}>{item.name || '未命名素材'}</span>
      <span className={styles.kind}>{duration ? `${kind} · ${duration}` : kind}</span>
    </button>
  );
}
