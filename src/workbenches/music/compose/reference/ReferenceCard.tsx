/*
 * Shows the reference of a remix with its preview, progress and tools, or a button to choose one
 * while there is none. Playback state comes from the preview hook, and the state of the cut from
 * `crop`, which the parent passes in. The tools report to the parent or open the crop dialog; the
 * card itself changes no song.
 */
import { Crop, Pause, Play, Plus, Replace, X } from 'lucide-react';
import { IconButton } from '@/kit/controls/IconButton';
import { Tooltip } from '@/kit/overlays/Tooltip';
import { Spinner } from '@/kit/status/Loading';
import { MusicCoverArt } from '../../handOn/cover/MusicCoverArt';
import { formatSongTime, songTitle } from '../../model/labels';
import type { MusicWork } from '../../model/musicWork';
import { ProgressSlider } from '../../player/ProgressSlider';
import type { ReferenceCrop } from './crop/useReferenceCrop';
import styles from './reference.module.css';
import { describeReference } from './referenceOrigin';
import { useReferencePreview } from './useReferencePreview';

interface ReferenceCardProps {
  source: MusicWork | undefined;
  /**
   * Marks just the empty state; once there is a source, it has no effect here.
   */
  hasError: boolean;
  crop: ReferenceCrop;
  /**
   * Called from the empty button and from the replace tool.
   */
  onPick(): void;
  onClear(): void;
}

/** The song that is remixed. */
export function ReferenceCard({ source, hasError, crop, onPick, onClear }: ReferenceCardProps) {
  // The hook has to run before the early return below, because React needs the same hooks in each
  // render. Without a source it gets undefined.
  const preview = useReferencePreview(source?.audio?.assetUrl);
  if (!source) {
    return (
      <button type="button" className={styles.add} data-invalid={hasError || undefined} onClick={onPick}>
        <Plus size={16} aria-hidden />
        选择参考音乐
      </button>
    );
  }

  // `unavailable` marks the play button with `aria-disabled` alone, so that it stays focusable and
  // keeps its tooltip; a press still reaches `toggle`. The slider is really disabled.
  const { playing, preparing, unavailable, position } = preview;
  // The length reported by the preview wins over the stored one. A zero counts as unknown and
  // falls through; if both are missing, the total of 0 disables the slider.
  const total = preview.duration || source.durationSec || 0;
  const playLabel = playing ? '暂停试听' : '试听';
  // Read out as the slider's value, and shown in the facts once playback has moved past 0. Until
  // then the facts give the length alone.
  const times = `${formatSongTime(position)} / ${formatSongTime(total)}`;
  // Wraps an action that opens a dialog, so that this preview is silent before the dialog can play
  // a sound of its own.
  const pauseBefore = (act: () => void) => () => {
    preview.pause();
    act();
  };
  // The crop button sits in a span because a disabled button gives off no pointer events of its
  // own, and the tooltip must still tell why cutting is blocked. The same tooltip otherwise
  // depends on whether a range has been cut.
  return (
    <div className={styles.card}>
      <Tooltip content={unavailable ? '参考音乐没有可播放的音频' : playLabel}>
        <button
          type="button"
          aria-label={playLabel}
          aria-disabled={unavailable || undefined}
          className={styles.picture}
          onClick={preview.toggle}
        >
          <MusicCoverArt cover={source.cover} className={styles.cover} />
          {preparing ? <Spinner size={16} /> : playing ? <Pause size={16} /> : <Play size={16} />}
        </button>
      </Tooltip>
      <div className={styles.facts}>
        <strong className="cx-title">{songTitle(source)}</strong>
        <small>
          {position > 0 ? times : formatSongTime(total || undefined)} · {describeReference(source)}
        </small>
        {crop.range && (
          <small>
            已截取原曲 {formatSongTime(crop.range.start)}–{formatSongTime(crop.range.end)}
          </small>
        )}
      </div>
      <div className={styles.tools}>
        <Tooltip content={crop.blocked ?? (crop.range ? '调整截取范围' : '截取一段作为参考')}>
          <span>
            <IconButton
              size="sm"
              label="裁剪"
              active={crop.range !== undefined}
              disabled={crop.blocked !== undefined}
              onClick={pauseBefore(crop.show)}
            >
              <Crop />
            </IconButton>
          </span>
        </Tooltip>
        <Tooltip content="替换参考音乐">
          <IconButton size="sm" label="替换" onClick={pauseBefore(onPick)}>
            <Replace />
          </IconButton>
        </Tooltip>
        <Tooltip content="移除参考音乐">
          <IconButton size="sm" label="移除" onClick={onClear}>
            <X />
          </IconButton>
        </Tooltip>
      </div>
      <ProgressSlider
        className={styles.progress}
        value={position}
        total={total}
        label="试听进度"
        valueText={times}
        disabled={unavailable || total <= 0}
        onSeek={preview.seek}
      />
      <small className={styles.foot}>参考音频 · 改编音乐</small>
    </div>
  );
}
