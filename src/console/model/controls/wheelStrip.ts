import { prefersReducedMotion } from '@/kit/reducedMotion';

const restMs = 140;

/** How long the scroll events of a centring keep coming. */
const ownScrollMs = { smooth: 360, instant: 90 };

function middleOf(element: Element): number {
  const { left, width } = element.getBoundingClientRect();
  return left + width / 2;
}

/** Scrolls a strip of cells under its middle. `onRest` hears of the cell at which the user has left it. */
export function startWheelStrip(strip: HTMLElement, onRest: (index: number) => void) {
  let ownScrollUntil = 0;
  let restTimer: ReturnType<typeof setTimeout> | undefined;
  const offsets = () => [...strip.children].map(cell => middleOf(cell) - middleOf(strip));

  function centre(index: number, smooth = false) {
    const left = offsets()[index] ?? 0;
    if (Math.abs(left) < 0.5) return;
    const behavior = smooth && !prefersReducedMotion() ? 'smooth' : 'instant';
    ownScrollUntil = performance.now() + ownScrollMs[behavior];
    strip.scrollBy({ left, behavior });
  }

  function rest() {
    restTimer = undefined;
    const distances = offsets().map(Math.abs);
    const nearest = distances.indexOf(Math.min(...distances));
    centre(nearest);
    onRest(nearest);
  }

  function onScroll() {
    if (performance.now() < ownScrollUntil) return;
    clearTimeout(restTimer);
    restTimer = setTimeout(rest, restMs);
  }

  function onWheel(event: WheelEvent) {
    const before = strip.scrollLeft;
    strip.scrollLeft += Math.abs(event.deltaX) > Math.abs(event.deltaY) ? event.deltaX : event.deltaY;
    if (strip.scrollLeft === before) return;
    ownScrollUntil = 0;
    event.preventDefault();
  }

  strip.addEventListener('scroll', onScroll);
  strip.addEventListener('wheel', onWheel, { passive: false });
  return {
    centre,
    /** Brings the chosen cell to the middle, unless the strip is on its way somewhere. */
    follow(index: number) {
      if (restTimer === undefined && performance.now() >= ownScrollUntil) centre(index);
    },
    stop() {
      clearTimeout(restTimer);
      strip.removeEventListener('scroll', onScroll);
      strip.removeEventListener('wheel', onWheel);
    },
  };
}
