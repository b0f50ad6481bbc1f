import type { DragEvent } from 'react';
import { editorLog } from '../../../log';
import { TRACK_TYPE_BY_ELEMENT_TYPE } from '../../../model/tracks';
import { HEADER_HEIGHT, TRACKS_TOP_OFFSET } from '../../view/rows';
import { seamSnapPoint } from '../../view/snapping';
import type { TimelineView } from '../../view/TimelineView';
import { effectThatNeedsClip, executeAssetDrop, executeFileDrop, planCardDrop } from './assetDrop';
import { clearGestureState, useGestureState } from './gestureState';

const isFromInside = ({ currentTarget, relatedTarget }: DragEvent) =>
  relatedTarget instanceof Node && currentTarget.contains(relatedTarget);

/** The handlers of the area that takes asset cards and files. */
export function createDropHandlers(view: TimelineView) {
  const { dragSource } = view.editor.timeline;

  function rest() {
    clearGestureState();
    view.showSnapPoint(null);
  }

  /** Between the ruler and the scroll bar. */
  function isOnRows(event: DragEvent) {
    const y = view.contentPoint(event).y + TRACKS_TOP_OFFSET - view.scrollTop;
    return y > 0 && y < view.height - HEADER_HEIGHT;
  }

  return {
    onDragEnter(event: DragEvent) {
      event.preventDefault();
      // Near an edge the browser scrolls the row away that is aimed at. It may once the pointer has left the rows again for
      // the ruler or the scroll bar, but not on its way down from the panels.
      view.holdRows(isOnRows(event) || !isFromInside(event));
    },
    onDragLeave(event: DragEvent) {
      if (isFromInside(event)) return;
      view.holdRows(false);
      rest();
    },
    onDragOver(event: DragEvent) {
      event.preventDefault();
      const card = dragSource.getActive();
      if (!card) return useGestureState.setState({ isFileOver: event.dataTransfer.types.includes('Files') });
      const { target, element, snapPoint } = planCardDrop(view, card, event);
      event.dataTransfer.dropEffect = target ? 'copy' : 'none';
      // Nothing will land here. The drop is still taken, to tell the user why.
      if (!target?.targetElement && effectThatNeedsClip(card)) return rest();
      const ghost = element && {
        trackType: TRACK_TYPE_BY_ELEMENT_TYPE[element.type],
        duration: element.duration,
      };
      useGestureState.setState({
        drop: target && { target, ghost },
        newTrackIndex: target?.isNewTrack ? target.trackIndex : null,
      });
      const isOnSeam = target && (target.isMainTrackSeam || target.targetSeam);
      view.showSnapPoint(isOnSeam ? seamSnapPoint(target.xPosition) : (snapPoint ?? null));
    },
    onDrop(event: DragEvent) {
      event.preventDefault();
      // Whoever drags from outside has entered without a pointer's event, and may leave without one.
      view.notePointer(event);
      document.addEventListener('pointermove', view.settle, { once: true });
      view.holdRows(false);
      rest();
      const card = dragSource.getActive();
      try {
        if (card) executeAssetDrop(view, card, event);
        else
          executeFileDrop(view, [...event.dataTransfer.files], view.contentPoint(event)).catch(error =>
            editorLog.error('Failed to process file drop:', error),
          );
      } catch (error) {
        editorLog.error('Failed to process drop:', error);
      }
    },
  };
}
