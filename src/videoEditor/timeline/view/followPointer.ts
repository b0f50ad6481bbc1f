import { together } from '@/common/together';
import { registerInteractionCancel } from '../../actions/interactionCancel';
import type { TimelineView } from './TimelineView';

export const DRAG_THRESHOLD = 4;
const EDGE_ZONE_PX = 100;
const MAX_SCROLL_SPEED_PX = 15;

export interface Pointer {
  clientX: number;
  clientY: number;
  shiftKey: boolean;
}

export const hasTravelled = (from: Pointer, to: Pointer) =>
  Math.hypot(to.clientX - from.clientX, to.clientY - from.clientY) > DRAG_THRESHOLD;

/**
 * Pixels per frame for a pointer at `x` of a viewport: the nearer to an edge, the faster. Where it was pressed close to
 * one, it has to go most of the way there: a small move ends within the view.
 */
function edgeScrollSpeed(x: number, { pressX, width, zone }: Record<'pressX' | 'width' | 'zone', number>) {
  function pull(distance: number, pressed: number) {
    const reach = Math.max(DRAG_THRESHOLD, Math.min(zone, pressed / 3));
    return Math.max(0, 1 - Math.max(0, distance) / reach);
  }
  return Math.round(MAX_SCROLL_SPEED_PX * (pull(width - x, width - pressX) - pull(x, pressX)));
}

interface Gesture {
  view: TimelineView;
  press: Pointer;
  /** Whether the view scrolls while the pointer is near its left or right edge. */
  autoScroll?: boolean;
  /** How near that is, in pixels. */
  edgeZone?: number;
  /** The pointer's look for as long as it drags, wherever it goes. */
  cursor?: string;
  /** Whether a drag begins only after some travel, and not at the first pixel. */
  threshold?: boolean;
  /** Also called when the content scrolls under a pointer that rests. */
  onMove(pointer: Pointer): void;
  /** Called first, however the gesture ends. */
  onEnd?(): void;
  onRelease?(release: { pointer: Pointer; didDrag: boolean }): void;
  onCancel?(): void;
}

let cancelRunning: (() => void) | undefined;

/** Ends the gesture that is running, if any, without effect. */
export const cancelGesture = () => cancelRunning?.();

/** Covers the page, so that nothing under a drag lights up or sets a cursor. The wheel still reaches other tracks. */
function createShield(view: TimelineView, cursor = 'default'): HTMLElement {
  const shield = document.createElement('div');
  shield.style.cssText = `position:fixed;inset:0;z-index:100;cursor:${cursor}`;
  shield.addEventListener('wheel', event => {
    event.preventDefault();
    if (!event.ctrlKey && !event.metaKey) view.scrollByWheel(event);
  });
  return shield;
}

/**
 * Follows a pressed mouse button until it is released or Escape cancels. One gesture runs at a time. Answers how to tell it
 * of a pointer that has moved on already.
 */
export function followPointer(gesture: Gesture): (pointer: Pointer) => void {
  cancelGesture();
  const {
    view,
    press,
    autoScroll = false,
    edgeZone: zone = EDGE_ZONE_PX,
    threshold = true,
    cursor,
  } = gesture;
  const pressX = view.viewportX(press.clientX);
  let dragged: Pointer | null = null;
  let frame = 0;
  const shield = createShield(view, cursor);

  function scrollAtEdge() {
    frame = requestAnimationFrame(scrollAtEdge);
    const { width } = view;
    const speed = dragged ? edgeScrollSpeed(view.viewportX(dragged.clientX), { pressX, width, zone }) : 0;
    if (speed !== 0) view.scrollTo(view.scrollLeft + speed);
  }

  function move(pointer: Pointer) {
    if (!dragged) {
      if (threshold && !hasTravelled(press, pointer)) return;
      if (cursor) document.body.append(shield);
      if (autoScroll) frame = requestAnimationFrame(scrollAtEdge);
    }
    dragged = pointer;
    gesture.onMove(pointer);
  }

  function end() {
    cancelRunning = undefined;
    listening.abort();
    stop();
    cancelAnimationFrame(frame);
    shield.remove();
    view.showSnapPoint(null);
    gesture.onEnd?.();
  }

  function release(pointer: MouseEvent) {
    end();
    gesture.onRelease?.({ pointer, didDrag: dragged !== null });
    view.settle(pointer);
  }

  function cancel() {
    end();
    gesture.onCancel?.();
  }

  const { timeline } = view.editor;
  const tracks = timeline.getTracks();
  const listening = new AbortController();
  window.addEventListener('mousemove', move, { signal: listening.signal });
  window.addEventListener('mouseup', release, { signal: listening.signal });
  const stop = together(
    registerInteractionCancel({ fn: cancel }),
    view.onScroll(() => dragged && gesture.onMove(dragged)),
    // A key may delete or undo in mid-gesture. An edit that was planned on the old tracks must not reach the new ones.
    timeline.subscribe(() => timeline.getTracks() !== tracks && cancel()),
  );
  cancelRunning = cancel;
  return move;
}
