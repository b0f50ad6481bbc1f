import type { MouseEvent } from 'react';
import type { MediaTime } from '../../../model/time';
import { frameAtPointer } from '../../tracks/gestures/scrub';
import { followPointer } from '../../view/followPointer';
import { createSnapper } from '../../view/snapper';
import {
  additionalTrackSnapPoints,
  bookmarkSnapPoints,
  collectSnapPoints,
  elementEdgeSnapPoints,
  playheadSnapPoint,
} from '../../view/snapping';
import type { TimelineView } from '../../view/TimelineView';

interface BookmarkPress {
  time: MediaTime;
  /** Where the marker is drawn; null when the drag is over. */
  showAt(time: MediaTime | null): void;
  onClick(): void;
}

export function pressBookmark(
  view: TimelineView,
  event: MouseEvent,
  { time: fromTime, showAt, onClick }: BookmarkPress,
): void {
  event.stopPropagation();
  const { scenes, playback } = view.editor;
  const scene = scenes.getActiveSceneOrNull();
  if (event.button !== 0 || !scene) return;
  const snapPoints = collectSnapPoints({
    sources: [
      () => elementEdgeSnapPoints(scene),
      () => playheadSnapPoint({ playheadTime: playback.getCurrentTime() }),
      () => bookmarkSnapPoints({ ...scene, excludeBookmarkTime: fromTime }),
      () => additionalTrackSnapPoints(scene),
    ],
  });
  const snap = createSnapper(view, { edges: [fromTime], snapPoints });
  let toTime = fromTime;

  followPointer({
    view,
    press: event,
    autoScroll: true,
    cursor: 'ew-resize',
    onMove(pointer) {
      const { delta, snapPoint } = snap(frameAtPointer(view, pointer) - fromTime, pointer);
      toTime = fromTime + delta;
      view.showSnapPoint(snapPoint);
      showAt(toTime);
    },
    onEnd: () => showAt(null),
    onRelease({ didDrag }) {
      if (!didDrag) onClick();
      // On a frame that is taken, its own included, the marker goes back and leaves nothing to undo.
      else if (!scenes.isBookmarked({ time: toTime })) scenes.moveBookmark({ fromTime, toTime });
    },
  });
}
