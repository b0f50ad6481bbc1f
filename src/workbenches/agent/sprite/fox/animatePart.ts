import { unitPx } from './poses';
import type { FoxMotion, FoxTarget, FoxTiming } from './records';

type Property = 'translate' | 'rotate' | 'scale' | 'opacity' | 'transform';

const easings: Record<string, string> = {
  easeIn: 'ease-in',
  easeOut: 'ease-out',
  easeInOut: 'ease-in-out',
};

/** Where each part has been sent: a way to the side keeps its height. */
const places = new WeakMap<Element, { x: number; y: number }>();
const running = new WeakMap<Element, Map<Property, Animation>>();

const listOf = <Value>(value: Value | readonly Value[]): readonly Value[] =>
  Array.isArray(value) ? value : [value as Value];

function translations(part: Element, { x, y }: FoxTarget): string[] | undefined {
  if (x === undefined && y === undefined) return undefined;
  const place = places.get(part) ?? { x: 0, y: 0 };
  const [xs, ys] = [listOf(x ?? place.x), listOf(y ?? place.y)];
  places.set(part, { x: xs.at(-1) ?? 0, y: ys.at(-1) ?? 0 });
  return Array.from({ length: Math.max(xs.length, ys.length) }, (_, at) => {
    const [left, top] = [xs[at] ?? xs.at(-1) ?? 0, ys[at] ?? ys.at(-1) ?? 0];
    return `${left * unitPx}px ${top * unitPx}px`;
  });
}

function valuesOf(part: Element, target: FoxTarget): [Property, string[]][] {
  const { rotate, scale, opacity, transform } = target;
  const texts = (values: FoxTarget['rotate'], unit = '') =>
    values === undefined ? undefined : listOf(values).map(value => `${value}${unit}`);
  const all: Record<Property, string[] | undefined> = {
    translate: translations(part, target),
    rotate: texts(rotate, 'deg'),
    scale: texts(scale),
    opacity: texts(opacity),
    transform: transform === undefined ? undefined : [...listOf(transform)],
  };
  return Object.entries(all).flatMap(([property, values]) =>
    values ? [[property as Property, values]] : [],
  );
}

function keyframesOf(
  property: Property,
  values: string[],
  { times, ease = 'easeOut' }: FoxTiming,
): Keyframe[] {
  const eases = listOf(ease);
  return values.map((value, at) => {
    const easing = eases[at] ?? eases.at(-1) ?? 'linear';
    return { [property]: value, offset: times?.[at] ?? null, easing: easings[easing] ?? easing };
  });
}

/**
 * Moves one property. The part's own style gets the last value, so that nothing is left to hold when the movement ends.
 * The browser's compositor draws all of it, without the page.
 */
function move(
  part: HTMLElement,
  property: Property,
  values: string[],
  timing: FoxTiming,
): Animation | undefined {
  const known = running.get(part) ?? new Map<Property, Animation>();
  running.set(part, known);
  const last = values.at(-1) ?? '';
  const isSettled = !known.has(property) && part.style[property] === last;
  if (values.length === 1 && isSettled) return undefined;
  const from = values.length === 1 && timing.duration > 0 ? getComputedStyle(part)[property] : undefined;
  known.get(property)?.cancel();
  known.delete(property);
  part.style[property] = last;
  if (timing.duration === 0) return undefined;
  const animation = part.animate(keyframesOf(property, from === undefined ? values : [from, last], timing), {
    duration: timing.duration * 1000,
    iterations: timing.isEndless ? Number.POSITIVE_INFINITY : 1,
  });
  known.set(property, animation);
  animation.onfinish = () => known.get(property) === animation && known.delete(property);
  return animation;
}

/** Stays where it is. */
function halt(part: HTMLElement, animation: Animation): void {
  if (animation.playState !== 'running') return;
  if (part.checkVisibility()) animation.commitStyles();
  animation.cancel();
}

/** Moves a part of the fox with the browser's own animations. */
export function animatePart(part: Element, target: FoxTarget, timing: FoxTiming): FoxMotion {
  const element = part as HTMLElement;
  const animations = valuesOf(part, target).flatMap(
    ([property, values]) => move(element, property, values, timing) ?? [],
  );
  return {
    stop: () => {
      for (const animation of animations) halt(element, animation);
    },
    finished: Promise.allSettled(animations.map(({ finished }) => finished)),
  };
}
