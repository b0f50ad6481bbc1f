import {
  type KeyboardEvent,
  type ReactNode,
  type PointerEvent as ReactPointerEvent,
  useEffectEvent,
  useLayoutEffect,
  useRef,
} from 'react';
import type { TimeRange } from '@/common/bridge/mediaOpsApi';
import { usePointerDrag } from '@/kit/pointerDrag';
import { percentOf, timeAtPointer } from '../logic/times';
import styles from './strip.module.css';

export type StripEdge = 'start' | 'end';

interface ClipStripProps {
  /** Pictures of the whole film, from its start to its end. Those that aren't drawn yet are empty. */
  pictures: readonly string[];
  /** Shows while there are no pictures. */
  emptyText?: string;
  duration: number;
  range: TimeRange;
  names: Record<StripEdge, string>;
  /** Where an edge may stand. */
  clampEdge(edge: StripEdge, time: number, range: TimeRange): number;
  /** Lets the window be dragged as a whole. Answers the range with its start near `position`. */
  moveTo?(position: number, range: TimeRange): TimeRange;
  /** How far an arrow key moves an edge. */
  keyStep?: number;
  /** Heard at every move of a drag; what changes then is written to elements. */
  onDrag?(range: TimeRange, edge: StripEdge): void;
  /** The edge has been let go. Until the answer has come, it stays where the pointer left it. */
  onCommit(range: TimeRange, edge: StripEdge): unknown;
  /** A press beside the edges, which `onPress` is asked to take. */
  onPress?(event: ReactPointerEvent<HTMLElement>, lane: HTMLElement): void;
  className?: string;
  children?: ReactNode;
}

/** A film as a row of pictures, with a window that is dragged by its two edges. */
export function ClipStrip({
  pictures,
  emptyText,
  duration,
  range,
  names,
  clampEdge,
  moveTo,
  keyStep = 0.1,
  onDrag,
  onCommit,
  onPress,
  className = '',
  children,
}: ClipStripProps) {
  const lane = useRef<HTMLDivElement>(null);
  const drag = usePointerDrag();

  function place({ start, end }: TimeRange) {
    lane.current?.style.setProperty('--start', `${percentOf(start, duration)}%`);
    lane.current?.style.setProperty('--end', `${percentOf(end, duration)}%`);
  }
  /** Keys and drags can come faster than a frame is found. */
  const wanted = useRef(range);
  const placeCurrent = useEffectEvent(() => {
    wanted.current = range;
    place(range);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: they are what it is placed by.
  useLayoutEffect(() => placeCurrent(), [range.start, range.end, duration]);

  function moved(edge: StripEdge, time: number): TimeRange {
    const { current } = wanted;
    return { ...current, [edge]: clampEdge(edge, time, current) };
  }

  const timeAt = (clientX: number): number => {
    const { left = 0, width = 0 } = lane.current?.getBoundingClientRect() ?? {};
    return timeAtPointer(clientX, left, width, duration);
  };

  function follow(event: ReactPointerEvent<HTMLElement>, edge: StripEdge, at: (time: number) => TimeRange) {
    if (event.button !== 0 || duration <= 0) return;
    event.stopPropagation();
    let next = range;
    drag.start(event, {
      onMove({ clientX }) {
        next = at(timeAt(clientX));
        place(next);
        onDrag?.(next, edge);
      },
      onEnd(outcome) {
        if (outcome !== 'release') return place(range);
        wanted.current = next;
        void Promise.resolve(onCommit(next, edge)).then(() => placeCurrent());
      },
    });
  }

  function dragEdge(event: ReactPointerEvent<HTMLElement>, edge: StripEdge) {
    event.currentTarget.focus();
    follow(event, edge, time => moved(edge, time));
  }

  function dragWindow(event: ReactPointerEvent<HTMLElement>) {
    if (!moveTo) return;
    const grip = timeAt(event.clientX) - range.start;
    follow(event, 'end', time => moveTo(time - grip, range));
  }

  function moveByKey(event: KeyboardEvent, edge: StripEdge) {
    const direction = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    if (!direction || duration <= 0) return;
    event.preventDefault();
    wanted.current = moved(edge, wanted.current[edge] + direction * keyStep);
    void onCommit(wanted.current, edge);
  }

  const edges: StripEdge[] = ['start', 'end'];
  return (
    <div
      ref={lane}
      className={`${styles.lane} ${className}`}
      onPointerDown={event => lane.current && onPress?.(event, lane.current)}
    >
      <div className={styles.pictures}>
        {pictures.length === 0 && <span className={styles.empty}>{emptyText}</span>}
        {pictures.map((picture, place) => (
          <i key={place}>{picture && <img src={picture} alt="" draggable={false} />}</i>
        ))}
      </div>
      <i className={styles.before} />
      <i className={styles.after} />
      <i className={styles.window} data-movable={moveTo && true} onPointerDown={dragWindow} />
      {edges.map(edge => (
        <button
          key={edge}
          type="button"
          role="slider"
          aria-label={names[edge]}
          aria-valuemin={0}
          aria-valuemax={duration}
          aria-valuenow={Number(range[edge].toFixed(2))}
          className={styles.edge}
          data-edge={edge}
          onPointerDown={event => dragEdge(event, edge)}
          onKeyDown={event => moveByKey(event, edge)}
        />
      ))}
      {children}
    </div>
  );
}
