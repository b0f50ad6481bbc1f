/*
 * Renders one clip of the join list as a sortable row with its position, name, length and source,
 * and buttons to hear, move or remove it. The row keeps nothing but its preview; the order and the
 * clips belong to the parent, which is asked for changes through onMove and onRemove. The
 * preview's address feeds both the length probe and the player, so the play button stays disabled
 * until the effect has set it.
 */
import { ArrowDown, ArrowUp, GripVertical, Play, Square, Trash2 } from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';
import { useVoicePreview } from '@/console/model/voices/useVoicePreview';
import { IconButton } from '@/kit/controls/IconButton';
import { useSortableRow } from '@/kit/lists/Sortable';
import { probeMediaSeconds } from '@/models/media/probes';
import { toDisplayMediaUrl } from '@/storage/media/displayUrl';
import { formatClipTime } from '../../clips/times';
import type { AudioConcatClip } from '../../mediaTasks/records';
import styles from './concat.module.css';

const sourceLabels = { local: '本地', canvas: '画布', library: '资产库' };

/** The address and length of a clip, for its player. A file's temporary address lives as long as its row. */
function useClipPreview({ file, url }: AudioConcatClip) {
  const [preview, setPreview] = useState<{ url: string; seconds?: number }>();
  useEffect(() => {
    const address = file ? URL.createObjectURL(file) : toDisplayMediaUrl(url);
    // Turns false on cleanup, so a probe that ends after the clip has changed can't put the old
    // address back over the new one.
    let isCurrent = true;
    // Set before the probe ends, so the clip can be played while its length is unknown. The length
    // appears with the second update.
    setPreview({ url: address });
    void probeMediaSeconds(address, 'audio').then(
      seconds => isCurrent && setPreview({ url: address, seconds }),
    );
    return () => {
      isCurrent = false;
      // An address from toDisplayMediaUrl wasn't created by this effect, so it isn't revoked here.
      if (file) URL.revokeObjectURL(address);
    };
  }, [file, url]);
  return preview;
}

interface ClipRowProps {
  clip: AudioConcatClip;
  index: number;
  isLast: boolean;
  /**
   * Takes the target index, counted from 0: the row at index 2 asks for 1 to go up and for 3 to go
   * down.
   */
  onMove(to: number): void;
  onRemove(): void;
}

export function ClipRow({ clip, index, isLast, onMove, onRemove }: ClipRowProps) {
  const { id, name, source } = clip;
  const preview = useClipPreview(clip);
  const { playingId, toggle } = useVoicePreview(() => preview?.url);
  const { row, handle } = useSortableRow(id);
  const button = (label: string, icon: ReactNode, onClick: () => void, disabled = false) => (
    <IconButton size="sm" title={label} label={`${label}：${name}`} disabled={disabled} onClick={onClick}>
      {icon}
    </IconButton>
  );
  return (
    <li {...row} className={styles.row}>
      <button
        type="button"
        className={styles.grip}
        title="拖动排序"
        {...handle}
        aria-label={`拖动排序：${name}`}
      >
        <GripVertical size={14} aria-hidden />
      </button>
      <span className={styles.position}>{index + 1}</span>
      <span className={styles.name} title={name}>
        {name}
      </span>
      {preview?.seconds !== undefined && <time>{formatClipTime(preview.seconds)}</time>}
      <span className={styles.source}>{sourceLabels[source]}</span>
      {playingId
        ? button('停止', <Square size={12} fill="currentColor" />, () => toggle(id))
        : button('试听', <Play size={13} />, () => toggle(id), !preview)}
      {button('上移', <ArrowUp size={14} />, () => onMove(index - 1), index === 0)}
      {button('下移', <ArrowDown size={14} />, () => onMove(index + 1), isLast)}
      {button('移除', <Trash2 size={13} />, onRemove)}
    </li>
  );
}
