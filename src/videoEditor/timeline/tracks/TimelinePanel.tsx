import { type MouseEvent, type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { together } from '@/common/together';
import { leaveFocusedField } from '@/kit/keys';
import type { MenuItem } from '@/kit/overlays/MenuList';
import { PointerMenu, usePointerMenu } from '@/kit/overlays/PointerMenu';
import { useEditor } from '../../core/hooks/useEditor';
import { BookmarkStrip } from '../tools/bookmarks/BookmarkStrip';
import { TimelineToolbarRow } from '../tools/toolbar/TimelineToolbarRow';
import { cancelGesture } from '../view/followPointer';
import { HEADER_HEIGHT, TRACKS_TOP_OFFSET, tracksContentHeight } from '../view/rows';
import { wheelZoomFactor } from '../view/scale';
import { TimelineView } from '../view/TimelineView';
import { TimelineViewContext, useTimelineView, useViewState } from '../view/viewContext';
import { GestureMarks, SnapIndicator } from './GestureMarks';
import { createDropHandlers } from './gestures/dropHandlers';
import { useGestureState } from './gestures/gestureState';
import { pressEmptySpace } from './gestures/marquee';
import { startScrub } from './gestures/scrub';
import { openMenuOn } from './menus';
import { TimelinePlayhead } from './TimelinePlayhead';
import { TimelineRuler } from './TimelineRuler';
import { TrackLabels } from './TrackLabels';
import { TrackRows } from './TrackRows';
import styles from './tracks.module.css';

/** A clip that is dropped there opens a track at the bottom. */
const ROOM_UNDER_ROWS_PX = 40;

/** React's own wheel listener is passive, and couldn't keep the page from zooming. */
function zoomByWheel(view: TimelineView, panel: HTMLElement): () => void {
  function zoom(event: WheelEvent) {
    if (!event.ctrlKey && !event.metaKey) return;
    event.preventDefault();
    event.stopPropagation();
    if (!event.shiftKey && Math.abs(event.deltaX) <= Math.abs(event.deltaY))
      view.setZoomLevel(level => level * wheelZoomFactor(event));
  }
  panel.addEventListener('wheel', zoom, { passive: false });
  return () => panel.removeEventListener('wheel', zoom);
}

/** Left to the browser, the field would commit just after a gesture began, and that change of the tracks would cancel it. */
function leaveField({ currentTarget, target }: MouseEvent<HTMLElement>): void {
  // Presses in a bookmark's popover arrive here too.
  if (currentTarget.contains(target as Node)) leaveFocusedField();
}

/** All that scrolls: as wide as the cut with room after it, as high as its rows. */
function TimelineContent({ children }: { children: ReactNode }) {
  const view = useTimelineView();
  const width = useViewState(state => state.contentWidth);
  const zoomLevel = useViewState(state => state.zoomLevel);
  const rowsHeight = useViewState(state => tracksContentHeight(state.rows));
  const reach = useViewState(state => state.reach);
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs once the content has its new measures
  useLayoutEffect(() => view.applyZoomLayout(), [view, width, zoomLevel, reach]);
  const height = HEADER_HEIGHT + TRACKS_TOP_OFFSET + rowsHeight + ROOM_UNDER_ROWS_PX;
  return (
    <div
      role="none"
      className={styles.content}
      style={{ width, height: Math.max(height, reach.bottom) }}
      onPointerDownCapture={leaveField}
      onMouseDown={event => pressEmptySpace(view, event)}
    >
      {children}
    </div>
  );
}

/** Labels and rows: they take what is dropped, and have one context menu for all tracks, clips and transitions. */
function TracksArea({ children }: { children: ReactNode }) {
  const view = useTimelineView();
  const { at, open, onClose } = usePointerMenu();
  const [items, setItems] = useState<MenuItem[]>([]);
  function openAtPointer(event: MouseEvent) {
    event.preventDefault();
    cancelGesture();
    // The playhead often stands on the very clip or seam that is meant.
    const target = document
      .elementsFromPoint(event.clientX, event.clientY)
      .find(each => !each.matches('[data-playhead]'));
    const found = target ? openMenuOn(view.editor, target) : [];
    setItems(found);
    if (found.length > 0) open(event);
  }
  return (
    <div
      role="none"
      className={styles.tracks}
      onContextMenu={openAtPointer}
      onPointerEnter={view.notePointer}
      onPointerMove={view.notePointer}
      onPointerLeave={view.settle}
      onWheel={view.followWheel}
      {...createDropHandlers(view)}
    >
      {children}
      <PointerMenu aria-label="时间线菜单" at={at} onClose={onClose} items={items} />
    </div>
  );
}

export function TimelinePanel() {
  const editor = useEditor();
  const [view] = useState(() => new TimelineView(editor));
  const isFileOver = useGestureState(state => state.isFileOver);
  const panel = useRef<HTMLDivElement>(null);
  const viewport = useRef<HTMLDivElement>(null);

  useLayoutEffect(() => {
    if (!panel.current || !viewport.current) return;
    return together(cancelGesture, view.attach(viewport.current), zoomByWheel(view, panel.current));
  }, [view]);

  return (
    <TimelineViewContext value={view}>
      <div ref={panel} className={styles.panel}>
        <TimelineToolbarRow />
        <TracksArea>
          <TrackLabels />
          <div
            ref={viewport}
            className={styles.viewport}
            data-timeline-viewport
            data-file-over={isFileOver || undefined}
          >
            <TimelineContent>
              <div
                role="none"
                className={styles.header}
                style={{ height: HEADER_HEIGHT }}
                onMouseDown={event => startScrub(view, event, 'ruler')}
              >
                <TimelineRuler />
                <BookmarkStrip />
              </div>
              <div className={styles.rows} style={{ top: HEADER_HEIGHT + TRACKS_TOP_OFFSET }}>
                <TrackRows />
                <GestureMarks />
              </div>
              <SnapIndicator />
              <TimelinePlayhead />
            </TimelineContent>
          </div>
        </TracksArea>
      </div>
    </TimelineViewContext>
  );
}
