import type { Point } from '@/canvas/model/records';

type ScreenBox = Pick<DOMRect, 'left' | 'top' | 'right' | 'bottom'>;

/** Where things stood on screen when the pointer came to the handle. */
export interface MagnetField {
  home: Point;
  zoom: number;
  own: ScreenBox;
  others: ScreenBox[];
}

const followRadius = 60;
const releaseDistance = 110;
const clearance = 11;
const followFactor = 0.8;

const holds = (box: ScreenBox, { x, y }: Point, margin = 0) =>
  x >= box.left - margin && x <= box.right + margin && y >= box.top - margin && y <= box.bottom + margin;

/** Decides how a handle answers a pointer at this place. A point is the handle's displacement, in canvas units. */
export function magnetStep(
  pointer: Point,
  { home, zoom, own, others }: MagnetField,
): 'release' | 'home' | 'stay' | Point {
  const [dx, dy] = [pointer.x - home.x, pointer.y - home.y];
  const distance = Math.hypot(dx, dy);
  if (distance > releaseDistance * zoom) return 'release';
  if (holds(own, pointer)) return 'home';
  const pull = followFactor * Math.min(1, (followRadius * zoom) / distance);
  const candidate = { x: home.x + dx * pull, y: home.y + dy * pull };
  if (others.some(box => holds(box, candidate, clearance))) return 'stay';
  return { x: (dx * pull) / zoom, y: (dy * pull) / zoom };
}

function measureField(knob: HTMLElement, zoom: number): MagnetField {
  const { x, y, width, height } = knob.getBoundingClientRect();
  const ownNode = knob.closest('.react-flow__node') ?? knob;
  const nodes =
    ownNode.parentElement?.querySelectorAll('.react-flow__node:not(.react-flow__node-group)') ?? [];
  return {
    home: { x: x + width / 2, y: y + height / 2 },
    zoom,
    own: ownNode.getBoundingClientRect(),
    others: [...nodes].filter(node => node !== ownNode).map(node => node.getBoundingClientRect()),
  };
}

/**
 * Lets a handle's knob lean towards the pointer until that leaves or presses. It writes to the element, and the style
 * sheet animates the way home. Answers how to stop.
 */
export function followPointer(knob: HTMLElement, zoom: number): () => void {
  knob.dataset.magnet = 'home';
  const field = measureField(knob, zoom);
  const listening = new AbortController();
  let frame = 0;
  let releasing: ReturnType<typeof setTimeout> | undefined;

  function rest(state?: 'home' | 'releasing') {
    knob.style.translate = '';
    if (state) knob.dataset.magnet = state;
    else delete knob.dataset.magnet;
  }

  function stop() {
    listening.abort();
    cancelAnimationFrame(frame);
    clearTimeout(releasing);
    rest();
  }

  function react(pointer: Point) {
    const step = magnetStep(pointer, field);
    if (step === 'home') rest('home');
    else if (step === 'release') {
      listening.abort();
      rest('releasing');
      releasing = setTimeout(stop, 360);
    } else if (step !== 'stay') {
      knob.dataset.magnet = 'following';
      knob.style.translate = `${step.x}px ${step.y}px`;
    }
  }

  function onMove({ clientX: x, clientY: y }: MouseEvent) {
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(() => react({ x, y }));
  }

  const { signal } = listening;
  window.addEventListener('mousemove', onMove, { passive: true, signal });
  window.addEventListener('mousedown', stop, { capture: true, signal });
  return stop;
}
