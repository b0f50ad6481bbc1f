import { MarqueeBox } from '../../ui/selection/MarqueeBox';
import { getTrackHeight, newRowCenter, targetRowTop } from '../view/rows';
import { timeToPixelPosition, timeToPixels } from '../view/scale';
import { useViewState } from '../view/viewContext';
import { rowOfTarget } from './gestures/dropTarget';
import { useGestureState } from './gestures/gestureState';
import styles from './tracks.module.css';

export function SnapIndicator() {
  const left = useViewState(
    ({ snapPoint, zoomLevel }) => snapPoint && timeToPixelPosition(snapPoint.time, zoomLevel),
  );
  const isSeam = useViewState(({ snapPoint }) => snapPoint?.seam);
  return (
    left !== null && (
      <div className={styles.snapLine} data-snap-line={isSeam ? 'seam' : ''} style={{ left }} />
    )
  );
}

/** The block that an asset card would make, or the seam that would take a transition. */
function TimelineDropIndicator() {
  const drop = useGestureState(state => state.drop);
  const rows = useViewState(state => state.rows);
  const zoomLevel = useViewState(state => state.zoomLevel);
  if (!drop || drop.target.targetElement) return null;
  const { target, ghost } = drop;
  const height = getTrackHeight(ghost?.trackType ?? 'video');
  const left = timeToPixelPosition(target.xPosition, zoomLevel);
  const top = targetRowTop(rows, rowOfTarget(target), height);
  return ghost ? (
    <div
      className={styles.ghost}
      style={{ left, top, height, width: timeToPixels(ghost.duration, zoomLevel) }}
    />
  ) : (
    <div className={styles.seamLine} style={{ left, top, height }} />
  );
}

/** The marks that a running gesture draws over the rows. */
export function GestureMarks() {
  const newTrackIndex = useGestureState(state => state.newTrackIndex);
  const bounds = useGestureState(state => state.marquee);
  const newTrackTop = useViewState(({ rows }) =>
    newTrackIndex === null ? null : newRowCenter(rows, newTrackIndex),
  );
  return (
    <>
      {newTrackTop !== null && <div className={styles.newTrackLine} style={{ top: newTrackTop }} />}
      <TimelineDropIndicator />
      <MarqueeBox box={bounds && { bounds }} />
    </>
  );
}
