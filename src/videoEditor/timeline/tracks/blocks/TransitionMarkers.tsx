import { Blend } from 'lucide-react';
import { useTransitionSelection } from '../../../core/hooks/useTransitionSelection';
import type { TimelineTrack } from '../../../model/tracks';
import { getTransitionPair, SEAM_INDICATOR_SIZE_PX } from '../../transitions/seams';
import { listPlayedTransitions } from '../../transitions/trackTransitions';
import { getTrackHeight } from '../../view/rows';
import { timeToPixelPosition } from '../../view/scale';
import type { PixelSpan } from '../../view/TimelineView';
import styles from './blocks.module.css';

export function TransitionMarkers({
  track,
  zoomLevel,
  mounted,
}: {
  track: TimelineTrack;
  zoomLevel: number;
  mounted: PixelSpan;
}) {
  const { isTransitionSelected, selectTransition } = useTransitionSelection();
  const size = SEAM_INDICATOR_SIZE_PX;
  return listPlayedTransitions(track).map(transition => {
    const pair = getTransitionPair({ track, transition });
    const x = pair && timeToPixelPosition(pair.right.startTime, zoomLevel);
    if (x === null || x < mounted.left || x > mounted.right) return null;
    const ref = { trackId: track.id, transitionId: transition.id };
    return (
      <button
        key={transition.id}
        type="button"
        aria-label="转场"
        aria-pressed={isTransitionSelected(ref)}
        disabled={track.locked}
        className={styles.transition}
        data-transition-id={transition.id}
        style={{
          left: x - size / 2,
          top: (getTrackHeight(track.type) - size) / 2,
          width: size,
          height: size,
        }}
        data-timeline-mark
        onMouseDown={event => {
          event.stopPropagation();
          // A press that the playhead passes on is followed by no click.
          selectTransition(ref);
        }}
        onClick={() => selectTransition(ref)}
      >
        <Blend size={14} />
      </button>
    );
  });
}
