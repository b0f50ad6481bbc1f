import { type PointerEvent as ReactPointerEvent, useEffect, useRef, useState } from 'react';
import { holdsPoint } from '@/canvas/model/boxes';
import { offsetBetween, shifted } from '@/canvas/model/geometry';
import type { Point } from '@/canvas/model/records';
import { canvasViewport } from '@/canvas/view/flow/viewport/canvasViewport';

const slack = 6;
export const ghostReturnMs = 200;

/** A lifted card, in the window's coordinates. */
export interface Ghost extends Point {
  width: number;
  height: number;
  /** The canvas's zoom. */
  scale: number;
  state: 'in' | 'out' | 'returning';
}

const pointOf = ({ clientX, clientY }: { clientX: number; clientY: number }) => ({ x: clientX, y: clientY });

/**
 * A drag on a card scrolls its shelf when it goes sideways and the shelf can; any other lifts the card. One that is let
 * go outside its panel is dropped on the canvas.
 */
export function useCardDrag(onDrop: (position: Point) => void) {
  const [ghost, setGhost] = useState<Ghost>();
  const stop = useRef(() => {});
  const wasDragged = useRef(false);
  useEffect(() => () => stop.current(), []);

  function onPointerDown(press: ReactPointerEvent<HTMLElement>) {
    if (press.button !== 0) return;
    stop.current();
    wasDragged.current = false;
    const card = press.currentTarget;
    const start = pointOf(press);
    const home = card.getBoundingClientRect();
    const size = { width: card.offsetWidth, height: card.offsetHeight, scale: home.width / card.offsetWidth };
    const shelf = card.closest('[data-shelf]') ?? card;
    const startScroll = shelf.scrollLeft;
    let kind: 'scroll' | 'lift' | undefined;

    const cornerAt = (event: PointerEvent) => shifted(home, offsetBetween(start, pointOf(event)));
    const isOut = (event: PointerEvent) =>
      !holdsPoint((card.closest('section') ?? card).getBoundingClientRect(), pointOf(event));

    function move(event: PointerEvent) {
      const { x, y } = offsetBetween(start, pointOf(event));
      if (!kind && Math.hypot(x, y) < slack) return;
      kind ??= shelf.scrollWidth > shelf.clientWidth + 1 && Math.abs(x) >= Math.abs(y) ? 'scroll' : 'lift';
      wasDragged.current = true;
      if (kind === 'scroll') shelf.scrollLeft = startScroll - x / size.scale;
      else setGhost({ ...cornerAt(event), ...size, state: isOut(event) ? 'out' : 'in' });
    }

    function release(event: PointerEvent) {
      stop.current();
      if (kind !== 'lift') return;
      if (isOut(event)) {
        const { x, y } = cornerAt(event);
        onDrop(canvasViewport.screenToFlow({ clientX: x, clientY: y }));
        return;
      }
      setGhost({ x: home.x, y: home.y, ...size, state: 'returning' });
      timer = setTimeout(stop.current, ghostReturnMs);
    }

    let timer: ReturnType<typeof setTimeout> | undefined;
    const listening = new AbortController();
    stop.current = () => {
      listening.abort();
      clearTimeout(timer);
      setGhost(undefined);
    };
    const options = { signal: listening.signal, capture: true };
    window.addEventListener('pointermove', move, options);
    window.addEventListener('pointerup', release, options);
    window.addEventListener('pointercancel', stop.current, options);
  }

  return { ghost, onPointerDown, wasDragged };
}
