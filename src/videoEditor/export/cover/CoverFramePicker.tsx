/*
 * Lets the user choose the cover's frame on a strip that shows the pictures of the main track.
 * Pointer and arrow keys both end in `pick`, which snaps the time, reports it and moves the
 * playhead there, so that the preview shows the chosen frame. The cover time itself is held by the
 * parent and comes back as a prop. The strip's segments and its marker are placed by the same
 * share of the duration, which keeps them aligned.
 */
import type { KeyboardEvent, PointerEvent } from 'react';
import { Button } from '@/kit/controls/Button';
import { useEditor } from '../../core/hooks/useEditor';
import { isMediaBacked, sortElements } from '../../model/elements';
import { type FrameRate, frameDuration, snapSeekTime } from '../../model/frames';
import { clamp } from '../../model/numbers';
import type { MediaTime } from '../../model/time';
import { formatTimecode } from '../../model/timecode';
import styles from './cover.module.css';

interface CoverFramePickerProps {
  coverTime: MediaTime;
  duration: MediaTime;
  fps: FrameRate;
  onChange: (time: MediaTime) => void;
  onUseCurrentFrame: () => void;
}

/**
 * A time of 250 in a duration of 1000 gives "25%". The lower bound of 1 avoids dividing by zero on
 * an empty timeline.
 */
const shareOf = (time: MediaTime, duration: MediaTime) => `${(time / Math.max(1, duration)) * 100}%`;

export function CoverFramePicker({
  coverTime,
  duration,
  fps,
  onChange,
  onUseCurrentFrame,
}: CoverFramePickerProps) {
  const { playback } = useEditor();
  const timecode = formatTimecode({ time: coverTime, rate: fps });

  function pick(near: number) {
    if (duration <= 0) return;
    // The snapped time goes to both the parent and the playhead, so the two can't differ by part
    // of a frame.
    const time = snapSeekTime({ time: near, duration, fps });
    onChange(time);
    playback.seek({ time });
  }

  function pickUnder({ clientX, currentTarget }: PointerEvent) {
    const { left, width } = currentTarget.getBoundingClientRect();
    // On a strip 400 wide that starts at 100, a pointer at 300 is half way along. The clamp
    // matters during a drag, when the pointer may be far outside the strip.
    if (width > 0) pick(Math.round(clamp((clientX - left) / width, 0, 1) * duration));
  }

  function step(event: KeyboardEvent) {
    const frame = frameDuration(fps);
    const time = { ArrowLeft: coverTime - frame, ArrowRight: coverTime + frame, Home: 0, End: duration }[
      event.key
    ];
    // Compares with undefined because Home gives 0, which is a valid time. Other keys keep their
    // usual effect.
    if (time === undefined) return;
    event.preventDefault();
    pick(time);
  }

  return (
    <div className={styles.framePicker}>
      <div
        role="slider"
        aria-label="封面帧位置"
        aria-valuemin={0}
        aria-valuemax={duration}
        aria-valuenow={coverTime}
        aria-valuetext={timecode}
        tabIndex={0}
        className={styles.strip}
        onPointerDown={event => {
          // With the capture, the strip goes on receiving moves after the pointer has left it,
          // until the button is released.
          event.currentTarget.setPointerCapture(event.pointerId);
          pickUnder(event);
        }}
        onPointerMove={event => event.buttons & 1 && pickUnder(event)}
        onKeyDown={step}
      >
        <MainTrackPictures duration={duration} />
        <span className={styles.marker} style={{ left: shareOf(coverTime, duration) }} />
      </div>
      <span className={styles.timecode}>{timecode}</span>
      <Button size="sm" variant="ghost" onClick={onUseCurrentFrame}>
        用当前帧
      </Button>
    </div>
  );
}

function MainTrackPictures({ duration }: { duration: MediaTime }) {
  const elements = useEditor(({ timeline }) => timeline.getTracks()?.main.elements ?? []);
  const assets = useEditor(({ media }) => media.getAssets());
  return sortElements(elements).map(element => {
    const asset = isMediaBacked(element) ? assets.find(({ id }) => id === element.mediaId) : undefined;
    // An image without a thumbnail shows itself. Anything else without one leaves its segment
    // without a picture.
    const picture = asset?.thumbnailUrl ?? (asset?.type === 'image' ? asset.url : undefined);
    return (
      <span
        key={element.id}
        className={styles.segment}
        style={{
          left: shareOf(element.startTime, duration),
          width: shareOf(element.duration, duration),
          backgroundImage: picture && `url("${picture}")`,
        }}
      />
    );
  });
}
