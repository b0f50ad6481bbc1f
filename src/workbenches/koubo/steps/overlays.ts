import type { KouboOverlay } from '../records';

const shortestSpan = 0.2;

type Span = Pick<KouboOverlay, 'start' | 'end'>;

/** A new picture in the picture: at the upper right, from the beginning. */
export const createOverlay = (index: number, duration: number): KouboOverlay => ({
  id: `ov-${Date.now()}-${index}`,
  kind: 'image',
  x: '60%',
  y: '8%',
  width: '32%',
  height: 'auto',
  opacity: 1,
  start: 0,
  end: duration > 0 ? Math.min(5, duration) : 5,
});

/** The span inside the film, in order and long enough to be seen. */
export function clampOverlaySpan(span: Span, duration: number): Span {
  const limit = Math.max(duration, shortestSpan);
  const [start, end] = [span.start, span.end]
    .map(time => Math.min(Math.max(time, 0), limit))
    .toSorted((a, b) => a - b) as [number, number];
  if (end - start >= shortestSpan) return { start, end };
  return start + shortestSpan <= limit
    ? { start, end: start + shortestSpan }
    : { start: limit - shortestSpan, end: limit };
}

/** The span after a drag of one of its ends, or of the whole, by so many seconds. The whole keeps its length. */
export function draggedSpan(
  { start, end }: Span,
  part: 'move' | 'start' | 'end',
  seconds: number,
  duration: number,
): Span {
  if (part === 'start') return clampOverlaySpan({ start: start + seconds, end }, duration);
  if (part === 'end') return clampOverlaySpan({ start, end: end + seconds }, duration);
  const shift = Math.min(Math.max(seconds, -start), Math.max(0, duration - end));
  return clampOverlaySpan({ start: start + shift, end: end + shift }, duration);
}
