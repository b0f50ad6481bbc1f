import { Minus, Plus } from 'lucide-react';
import { type PointerEvent as ReactPointerEvent, useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { TimeRange } from '@/common/bridge/mediaOpsApi';
import { IconButton } from '@/kit/controls/IconButton';
import { usePointerDrag } from '@/kit/pointerDrag';
import { clampEnd, clampStart } from '../../clips/clipWindow';
import type { FilmClock } from '../film/filmClock';
import { clampZoomIndex, rulerTicks, zoomLabel, zoomWidthPercent } from '../logic/ruler';
import { percentOf, selectionLabel, timeAtPointer } from '../logic/times';
import { ClipStrip, type StripEdge } from '../strip/ClipStrip';
import styles from './editor.module.css';

const names = { start: '裁剪入点', end: '裁剪出点' };

interface SelectionTrackProps {
  pictures: readonly string[];
  duration: number;
  fps: number;
  clock: FilmClock | undefined;
  selection: TimeRange;
  /** The range comes once the player has found its frame. */
  onSelect(shown: Promise<TimeRange>): Promise<void>;
}

/** The film as a track under a ruler. Its handles begin and end with the frames that the player shows for them. */
export function SelectionTrack({ pictures, duration, fps, clock, selection, onSelect }: SelectionTrackProps) {
  const [zoom, setZoom] = useState(0);
  const scroller = useRef<HTMLDivElement>(null);
  const playhead = useRef<HTMLElement>(null);
  const readout = useRef<HTMLOutputElement>(null);
  const drag = usePointerDrag();
  const zoomBy = (change: number) => setZoom(clampZoomIndex(zoom + change));

  useEffect(() => {
    const write = (time: number) =>
      playhead.current?.style.setProperty('left', `${percentOf(time, duration)}%`);
    write(clock?.time() ?? 0);
    return clock?.subscribe(write);
  }, [clock, duration]);

  // The frame that the user looks at stays in view.
  // biome-ignore lint/correctness/useExhaustiveDependencies: it follows the zoom only
  useLayoutEffect(() => {
    const view = scroller.current;
    if (!view) return;
    view.scrollLeft =
      (percentOf(clock?.time() ?? 0, duration) / 100) * view.scrollWidth - view.clientWidth / 2;
  }, [zoom]);

  function say(range: TimeRange, isLive: boolean) {
    if (!readout.current) return;
    readout.current.textContent = selectionLabel(range.start, range.end);
    readout.current.toggleAttribute('data-live', isLive);
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: the text is written like that of a drag
  useLayoutEffect(() => say(selection, false), [selection.start, selection.end]);

  /** The clip ends with the frame before its end. */
  const frameAt = ({ start, end }: TimeRange, edge: StripEdge) =>
    edge === 'start' ? start : end - 0.02 / fps;

  async function withShownFrame(range: TimeRange, edge: StripEdge): Promise<TimeRange> {
    const shown = (await clock?.show(frameAt(range, edge))) ?? range[edge];
    const exact =
      edge === 'start' ? { ...range, start: shown } : { ...range, end: Math.min(duration, shown + 1 / fps) };
    say(exact, false);
    return exact;
  }

  function seek(event: ReactPointerEvent<HTMLElement>, lane: HTMLElement) {
    if (event.button !== 0) return;
    const follow = ({ clientX }: { clientX: number }) => {
      const { left, width } = lane.getBoundingClientRect();
      void clock?.show(timeAtPointer(clientX, left, width, duration));
    };
    follow(event);
    drag.start(event, { onMove: follow });
  }

  return (
    <section aria-label="时间轴" className={styles.track}>
      <header>
        <IconButton
          size="sm"
          label="缩小（横向）"
          title="缩小（横向缩放轨道）"
          disabled={zoom === 0}
          onClick={() => zoomBy(-1)}
        >
          <Minus size={14} />
        </IconButton>
        <button
          type="button"
          className={styles.zoom}
          title="缩放档位（点击复位 1×）"
          onClick={() => setZoom(0)}
        >
          {zoomLabel(zoom)}
        </button>
        <IconButton
          size="sm"
          label="放大（横向）"
          title="放大（横向缩放轨道，可横向滚动）"
          disabled={zoom === 2}
          onClick={() => zoomBy(1)}
        >
          <Plus size={14} />
        </IconButton>
        <output ref={readout} aria-label="选区" />
      </header>
      <div ref={scroller} className={styles.scroller}>
        <div style={{ width: `${zoomWidthPercent(zoom)}%` }}>
          <div aria-hidden className={styles.ruler}>
            {rulerTicks(duration, zoom).map(({ time, isMajor, label }) => (
              <i
                key={time}
                data-major={isMajor || undefined}
                style={{ left: `${percentOf(time, duration)}%` }}
              >
                {label}
              </i>
            ))}
          </div>
          <ClipStrip
            pictures={pictures}
            duration={duration}
            names={names}
            range={selection}
            keyStep={Math.max(1, Math.round(fps / 10)) / fps}
            clampEdge={(edge, time, { start, end }) =>
              edge === 'start' ? clampStart(time, end) : clampEnd(time, start, duration)
            }
            onDrag={(range, edge) => {
              say(range, true);
              void clock?.show(frameAt(range, edge));
            }}
            onCommit={(range, edge) => onSelect(withShownFrame(range, edge))}
            onPress={seek}
            className={styles.lane}
          >
            <i ref={playhead} className={styles.playhead} />
          </ClipStrip>
        </div>
      </div>
    </section>
  );
}
