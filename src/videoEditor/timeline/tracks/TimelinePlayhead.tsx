import { type KeyboardEvent, useLayoutEffect, useRef } from 'react';
import { together } from '@/common/together';
import { invokeAction } from '../../actions/actionRegistry';
import { timeToPixelPosition } from '../view/scale';
import { useTimelineView, useViewState } from '../view/viewContext';
import { followPlayback, startScrub } from './gestures/scrub';
import styles from './tracks.module.css';

const KNOB_RADIUS_PX = 6;

function stepByArrow(event: KeyboardEvent) {
  const isPlain = !(event.shiftKey || event.ctrlKey || event.metaKey || event.altKey);
  if (!isPlain || (event.key !== 'ArrowLeft' && event.key !== 'ArrowRight')) return;
  // Keeps the key from the shortcuts, which would step once more.
  event.preventDefault();
  invokeAction(event.key === 'ArrowLeft' ? 'frame-step-backward' : 'frame-step-forward');
}

/** The playhead's place is written to its style, so playing and scrubbing draw nothing else anew. */
export function TimelinePlayhead() {
  const view = useTimelineView();
  const playhead = useRef<HTMLDivElement>(null);
  const zoomLevel = useViewState(state => state.zoomLevel);
  const isSnappedTo = useViewState(state => state.snapPoint?.type === 'playhead');

  useLayoutEffect(() => {
    const { playback, timeline } = view.editor;
    function place() {
      const time = playback.getCurrentTime();
      const x = timeToPixelPosition(time, zoomLevel);
      playhead.current?.style.setProperty('translate', `${x}px`);
      playhead.current?.toggleAttribute('data-at-start', x < KNOB_RADIUS_PX);
      playhead.current?.setAttribute('aria-valuenow', String(time));
    }
    function follow() {
      place();
      followPlayback(view);
    }
    const tellEnd = () =>
      playhead.current?.setAttribute('aria-valuemax', String(timeline.getTotalDuration()));
    place();
    tellEnd();
    return together(playback.onUpdate(follow), playback.subscribe(follow), timeline.subscribe(tellEnd));
  }, [view, zoomLevel]);

  return (
    <div
      ref={playhead}
      role="slider"
      tabIndex={0}
      aria-label="时间线播放头"
      aria-valuemin={0}
      aria-valuenow={0}
      className={styles.playhead}
      data-playhead
      onKeyDown={stepByArrow}
      onMouseDown={event => startScrub(view, event, 'playhead')}
    >
      <button
        type="button"
        tabIndex={-1}
        aria-label="拖动播放头"
        className={styles.knob}
        data-snapped={isSnappedTo || undefined}
      />
    </div>
  );
}
