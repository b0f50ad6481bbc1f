import { type CSSProperties, type KeyboardEvent, useState } from 'react';
import { keepInside } from '@/kit/keepInside';
import { Popover } from '@/kit/overlays/Popover';
import { useEditor } from '../../../core/hooks/useEditor';
import type { Bookmark } from '../../../model/project';
import { type MediaTime, mediaTimeToSeconds } from '../../../model/time';
import { formatNumber } from '../../../params/formatNumber';
import { BOOKMARK_STRIP_HEIGHT } from '../../view/rows';
import { timeToPixelPosition, timeToPixels } from '../../view/scale';
import { useTimelineView, useViewState } from '../../view/viewContext';
import { BookmarkEditor, DEFAULT_BOOKMARK_COLOR } from './BookmarkEditor';
import { pressBookmark } from './bookmarkDrag';
import styles from './bookmarks.module.css';

const BOOKMARK_MARKER_WIDTH = 12;
const BOOKMARK_SPAN_MIN_PX = 4;

/** React hands a popover's events on to the ruler and the rows around its marker. */
function BookmarkMarker({ bookmark, zoomLevel }: { bookmark: Bookmark; zoomLevel: number }) {
  const view = useTimelineView();
  // The anchor isn't the button: Escape gives it the focus, and the space bar would no longer play.
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const [draggedTo, showAt] = useState<MediaTime | null>(null);
  const [isOpen, setOpen] = useState(false);
  const { time, note, color = DEFAULT_BOOKMARK_COLOR, duration = 0 } = bookmark;
  const span = Math.max(0, timeToPixels(duration, zoomLevel));
  const left = timeToPixelPosition(draggedTo ?? time, zoomLevel) - BOOKMARK_MARKER_WIDTH / 2;
  const activateBookmark = () => view.editor.playback.seek({ time });

  function close() {
    // While the popover fades, its field would take the next key.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
    setOpen(false);
  }

  function activateByKey(event: KeyboardEvent) {
    if (event.key !== 'Enter' && event.key !== ' ') return;
    event.preventDefault();
    activateBookmark();
  }

  return (
    <>
      <button
        type="button"
        aria-label={`书签位于第 ${formatNumber({ value: mediaTimeToSeconds({ time }), fractionDigits: 1 })} 秒`}
        title={note}
        className={styles.marker}
        style={{ left, width: BOOKMARK_MARKER_WIDTH + span, '--color': color } as CSSProperties}
        data-timeline-mark
        onKeyDown={activateByKey}
        onMouseDown={event => {
          // With the focus, the marker would take the space bar from playback.
          event.preventDefault();
          pressBookmark(view, event, {
            time,
            showAt,
            onClick: event.detail === 2 ? () => setOpen(true) : activateBookmark,
          });
        }}
      >
        {span > BOOKMARK_SPAN_MIN_PX && <span className={styles.band} />}
        <span ref={setAnchor} className={styles.half} />
        <span className={styles.half} data-end />
      </button>
      <Popover open={isOpen} anchorEl={anchor} onClose={close}>
        <div role="none" onMouseDown={keepInside} onContextMenu={keepInside}>
          <BookmarkEditor bookmark={bookmark} />
        </div>
      </Popover>
    </>
  );
}

/** Under the ruler, to which a press between the markers belongs. */
export function BookmarkStrip() {
  const bookmarks = useEditor(editor => editor.scenes.getActiveSceneOrNull()?.bookmarks);
  const zoomLevel = useViewState(state => state.zoomLevel);
  return (
    <div className={styles.strip} style={{ height: BOOKMARK_STRIP_HEIGHT }}>
      {bookmarks?.map(bookmark => (
        <BookmarkMarker key={bookmark.time} bookmark={bookmark} zoomLevel={zoomLevel} />
      ))}
    </div>
  );
}
