import { type MouseEvent, type PointerEvent, type SyntheticEvent, useRef } from 'react';
import { canvasViewport } from '@/canvas/view/flow/viewport/canvasViewport';
import type { ClientPoint } from '@/canvas/view/neighbours';
import type { DeckMotion } from './deckMotion';
import { commitsSwipe, type Side } from './deckPoses';

const slack = 6;
const longestTapMs = 300;

export interface DeckGestureHandlers {
  onTap(): void;
  onDoubleTap?(): void;
  /** Left out, a vertical drag moves the deck's node. */
  onDragOut?(at: ClientPoint): void;
  /** `at` is left out when the drag has ended. */
  onDragOutMove?(at?: ClientPoint): void;
}

interface Gesture extends ClientPoint {
  startedAt: number;
  kind: 'undecided' | 'swipe' | 'dragOut';
}

export const hasModifier = ({ ctrlKey, metaKey, shiftKey }: MouseEvent) => ctrlKey || metaKey || shiftKey;

const sideOf = (dx: number): Side => (dx < 0 ? -1 : 1);

/** Tells taps, swipes and vertical drags on a deck's cards apart. Answers the handlers for their element. */
export function useDeckGesture(motion: DeckMotion, handlers: DeckGestureHandlers) {
  const current = useRef<Gesture>(undefined);
  const hasMoved = useRef(false);
  const press = useRef<Event>(undefined);
  function keepPress({ nativeEvent }: SyntheticEvent) {
    press.current = nativeEvent;
  }

  function decide(
    gesture: Gesture,
    { currentTarget, pointerId, clientX, clientY }: PointerEvent<HTMLElement>,
  ) {
    const [across, down] = [Math.abs(clientX - gesture.clientX), Math.abs(clientY - gesture.clientY)];
    if (across <= slack && down <= slack) return;
    hasMoved.current = true;
    if (across <= down && !handlers.onDragOut) {
      current.current = undefined;
      // The kit never saw the press, since the cards keep it from dragging: it gets it now.
      if (press.current) currentTarget.closest('.react-flow__node')?.dispatchEvent(press.current);
      return;
    }
    gesture.kind = across > down ? 'swipe' : 'dragOut';
    currentTarget.dataset.gesture = gesture.kind;
    currentTarget.setPointerCapture(pointerId);
  }

  function finish({ currentTarget }: PointerEvent<HTMLElement>): Gesture | undefined {
    const gesture = current.current;
    current.current = undefined;
    delete currentTarget.dataset.gesture;
    if (gesture?.kind === 'dragOut') handlers.onDragOutMove?.();
    return gesture;
  }

  return {
    onMouseDown: keepPress,
    onTouchStart: keepPress,
    onPointerDown({ button, clientX, clientY, timeStamp }: PointerEvent) {
      hasMoved.current = false;
      if (button !== 0 || motion.isBusy()) return;
      current.current = { clientX, clientY, startedAt: timeStamp, kind: 'undecided' };
    },
    onPointerMove(event: PointerEvent<HTMLElement>) {
      // The kit keeps a press with a held key for itself, and its click must not count as the end of the last swipe.
      if (event.buttons === 0) hasMoved.current = false;
      const gesture = current.current;
      if (!gesture) return;
      // The press slipped off the rim and ended elsewhere.
      if (event.buttons === 0 && gesture.kind === 'undecided') return void finish(event);
      if (gesture.kind === 'undecided') decide(gesture, event);
      const dx = event.clientX - gesture.clientX;
      if (gesture.kind === 'dragOut') handlers.onDragOutMove?.(event);
      else if (gesture.kind === 'swipe' && motion.canFlip()) {
        motion.follow(sideOf(dx), Math.abs(dx) / canvasViewport.current().zoom);
      }
    },
    onPointerUp(event: PointerEvent<HTMLElement>) {
      const gesture = finish(event);
      if (!gesture) return;
      const [dx, elapsed] = [event.clientX - gesture.clientX, event.timeStamp - gesture.startedAt];
      if (gesture.kind === 'dragOut') handlers.onDragOut?.(event);
      else if (gesture.kind === 'undecided') {
        if (elapsed < longestTapMs && !hasModifier(event)) handlers.onTap();
      } else if (motion.canFlip() && commitsSwipe(Math.abs(dx), elapsed)) motion.flip(sideOf(dx));
      else motion.snapBack();
    },
    onPointerCancel(event: PointerEvent<HTMLElement>) {
      if (finish(event)?.kind === 'swipe') motion.snapBack();
    },
    onClick(event: MouseEvent) {
      // Leafing through a deck doesn't select it.
      if (hasMoved.current) event.stopPropagation();
    },
    onDoubleClick(event: MouseEvent) {
      if (!hasMoved.current && !motion.isBusy() && !hasModifier(event)) handlers.onDoubleTap?.();
    },
  };
}
