/*
 * Shows one sound as an option of a list, with a preview button on its cover. The card keeps no
 * state: the parent says whether it is selected or heard, and gets a call for each wish. A click
 * selects, a double click takes the sound at once, and the cover button just plays it, so its
 * mouse events are kept from the card around it.
 */
import { CircleCheck, Pause, Play } from 'lucide-react';
import { Tooltip } from '@/kit/overlays/Tooltip';
import { Spinner } from '@/kit/status/Loading';
import { MusicCoverArt } from '../../handOn/cover/MusicCoverArt';
import type { PickerItem } from './pickerItems';
import styles from './reference.module.css';
import type { ReferencePreview } from './useReferencePreview';

interface PickerCardProps {
  item: PickerItem;
  /**
   * Selecting and hearing are independent: a card can be heard without being the selected one.
   */
  isSelected: boolean;
  /** Given while this sound is being heard. */
  preview: Pick<ReferencePreview, 'playing' | 'preparing'> | undefined;
  onSelect(): void;
  onTake(): void;
  onHear(): void;
}

export function PickerCard({ item, isSelected, preview, onSelect, onTake, onHear }: PickerCardProps) {
  const { title, note, cover, audioUrl } = item;
  // Serves as the tooltip and as the start of the button's accessible name. Missing audio comes
  // first, since it also explains why the button is disabled.
  const label = !audioUrl ? '没有可播放的音频' : preview?.playing ? '暂停试听' : '试听';
  return (
    <div
      role="option"
      aria-selected={isSelected}
      aria-label={title}
      tabIndex={0}
      className={`cx-choice ${styles.option}`}
      onClick={onSelect}
      onDoubleClick={onTake}
      onKeyDown={event => {
        // Keys pressed on the preview button bubble up to here. Without the target check, Enter or
        // Space on that button would select the card too.
        if (event.target !== event.currentTarget || (event.key !== 'Enter' && event.key !== ' ')) return;
        // Keeps Space from scrolling the list.
        event.preventDefault();
        onSelect();
      }}
    >
      <Tooltip content={label}>
        <button
          type="button"
          aria-label={`${label}「${title}」`}
          disabled={!audioUrl}
          className={styles.picture}
          onClick={event => {
            // Without this, a click to listen would also select the card. The double click is
            // stopped for the same reason: two quick presses would otherwise take the sound.
            event.stopPropagation();
            onHear();
          }}
          onDoubleClick={event => event.stopPropagation()}
        >
          <MusicCoverArt cover={cover} className={styles.cover} />
          {preview?.preparing ? (
            <Spinner size={14} />
          ) : preview?.playing ? (
            <Pause size={14} aria-hidden />
          ) : (
            <Play size={14} aria-hidden />
          )}
        </button>
      </Tooltip>
      <div className={styles.facts}>
        <strong className="cx-title">{title}</strong>
        <small>{note}</small>
      </div>
      {isSelected && <CircleCheck size={16} aria-hidden className={styles.check} />}
    </div>
  );
}
