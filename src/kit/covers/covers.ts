import { createListeners } from '@/common/listeners';
import { type Edges, overlap } from '../overlays/place';

/**
 * What lies over the canvas. Each kind gives way to those before it:
 *
 * - `rail`: bars at the window's edges, and panels that the user works beside;
 * - `drawer`: a panel along the right side;
 * - `card`: hangs under a node and moves with the canvas: the generation card, tool panels;
 * - `console`;
 * - `bar`: the toolbar above a node. It moves with the canvas, too;
 * - `strip`: the rows of previews above the console;
 * - `controls`: the zoom bar and the minimap.
 */
const order = ['rail', 'drawer', 'card', 'console', 'bar', 'strip', 'controls'] as const;

export type CoverKind = (typeof order)[number];

interface Cover {
  element: HTMLElement;
  kind: CoverKind;
  onGiveWay?(givesWay: boolean): void;
}

const covers = new Set<Cover>();
const listeners = createListeners();
let canvas: HTMLElement | undefined;

/** Where everything lies that doesn't move with the canvas. Measured once after each change, so that a pan costs nothing. */
let measured: { canvas: Edges; places: [CoverKind, Edges][] } | undefined;

const movesWithCanvas = (kind: CoverKind) => kind === 'card' || kind === 'bar';

const isBefore = (kind: CoverKind, other: CoverKind) => order.indexOf(kind) < order.indexOf(other);

const areaOf = ({ left, top, right, bottom }: Edges) => Math.max(0, right - left) * Math.max(0, bottom - top);

/** As a plain record: what a `DOMRect` tells can't be spread. */
function edgesOf(element: HTMLElement): Edges {
  const { left, top, right, bottom } = element.getBoundingClientRect();
  return { left, top, right, bottom };
}

/** The canvas in the pixels of the window; the whole window while there is none. */
function canvasPlace(): Edges {
  if (canvas) return edgesOf(canvas);
  return { left: 0, top: 0, right: window.innerWidth, bottom: window.innerHeight };
}

/** Where a cover lies; nothing when it is put away or stands beside the canvas. */
function placeOf({ element }: Cover, ground: Edges): Edges | undefined {
  if (element.closest('[inert]')) return undefined;
  const place = edgesOf(element);
  return areaOf(place) > 0 && overlap(place, ground) ? place : undefined;
}

function measure() {
  if (measured) return measured;
  const ground = canvasPlace();
  const places = [...covers].flatMap(cover => {
    const place = movesWithCanvas(cover.kind) ? undefined : placeOf(cover, ground);
    return place ? [[cover.kind, place] as [CoverKind, Edges]] : [];
  });
  measured = { canvas: ground, places };
  return measured;
}

/** The largest part of the room that lies on one side of what covers it. */
function roomBeside(room: Edges, cover: Edges): Edges {
  if (!overlap(room, cover)) return room;
  const sides = [
    { ...room, bottom: cover.top },
    { ...room, right: cover.left },
    { ...room, left: cover.right },
    { ...room, top: cover.bottom },
  ];
  return sides.reduce((best, side) => (areaOf(side) > areaOf(best) ? side : best));
}

/**
 * The part of the canvas that nothing covers, in the pixels of the window. A panel names its kind, and gets also what
 * is covered by those that give way to it. Cheap enough for every frame.
 */
export function clearRoom(askedBy?: CoverKind): Edges {
  const { canvas: ground, places } = measure();
  return (
    places
      .filter(([kind]) => !askedBy || isBefore(kind, askedBy))
      // A drawer takes its side first: what stands beside it is at the edge of the rest, not in the middle.
      .sort(([, a], [, b]) => areaOf(b) - areaOf(a))
      .reduce((room, [, place]) => roomBeside(room, place), ground)
  );
}

/** The canvas with all that is covered, in the pixels of the window. As cheap. */
export const wholeCanvas = (): Edges => measure().canvas;

/** Where covers of these kinds lie over the canvas, in the pixels of the window. */
export function coverPlaces(...kinds: CoverKind[]): Edges[] {
  const { canvas: ground, places } = measure();
  const moving = [...covers].filter(({ kind }) => movesWithCanvas(kind) && kinds.includes(kind));
  return [
    ...places.flatMap(([kind, place]) => (kinds.includes(kind) ? place : [])),
    ...moving.flatMap(cover => placeOf(cover, ground) ?? []),
  ];
}

/** Hides a cover while a card or a node's toolbar lies on it. */
function makeWay() {
  const ground = canvasPlace();
  const placed = [...covers].flatMap(cover => {
    const place = placeOf(cover, ground);
    return place ? { cover, place } : [];
  });
  const moving = placed.filter(({ cover }) => movesWithCanvas(cover.kind));
  for (const { cover, place } of placed) {
    if (movesWithCanvas(cover.kind)) continue;
    const givesWay = moving.some(
      other => isBefore(other.cover.kind, cover.kind) && overlap(other.place, place),
    );
    if (cover.element.hasAttribute('data-gives-way') === givesWay) continue;
    cover.element.toggleAttribute('data-gives-way', givesWay);
    cover.onGiveWay?.(givesWay);
  }
}

let _frame: number | undefined;

/**
 * Tells that something lies elsewhere now. Changes of size, and what comes and goes, are seen without it. Call it at the
 * end of a move, not with every frame.
 */
export function coversMoved(): void {
  measured = undefined;
  _frame ??= requestAnimationFrame(() => {
    _frame = undefined;
    measured = undefined;
    makeWay();
    listeners.call();
  });
}

/** Hears when there may be other room than before. Answers how to stop. */
export const onCoversMoved = listeners.add;

const sizes = globalThis.ResizeObserver && new ResizeObserver(coversMoved);

function followPage() {
  // A cover that is put away becomes inert at once, and slides off afterwards.
  const options = { subtree: true, attributes: true, attributeFilter: ['inert'] };
  new MutationObserver(coversMoved).observe(document.body, options);
  document.addEventListener('transitionend', ({ target }) => {
    if ([...covers].some(({ element }) => (target as Node).contains(element))) coversMoved();
  });
}

let isFollowing = false;

function watch(element: HTMLElement): () => void {
  if (!isFollowing) followPage();
  isFollowing = true;
  sizes.observe(element);
  coversMoved();
  return () => {
    sizes.unobserve(element);
    element.removeAttribute('data-gives-way');
    coversMoved();
  };
}

type ElementRef = (element: HTMLElement | null) => (() => void) | undefined;

/** The ref of the canvas itself, of which all others cover a part. */
export const canvasGround: ElementRef = element => {
  if (!element) return undefined;
  canvas = element;
  const stop = watch(element);
  return () => {
    if (canvas === element) canvas = undefined;
    stop();
  };
};

function makeRef(kind: CoverKind, onGiveWay?: Cover['onGiveWay']): ElementRef {
  return element => {
    if (!element) return undefined;
    const cover = { element, kind, onGiveWay };
    covers.add(cover);
    const stop = watch(element);
    return () => {
      covers.delete(cover);
      stop();
      onGiveWay?.(false);
    };
  };
}

const refs = Object.fromEntries(order.map(kind => [kind, makeRef(kind)])) as Record<CoverKind, ElementRef>;

/**
 * Says that an element covers the canvas for as long as it is there and not inert:
 *
 *     <aside ref={coversCanvas('drawer')}>
 *
 * Where it has to give way it becomes invisible by itself. Make a ref with `onGiveWay` once, outside the component.
 */
export function coversCanvas(kind: CoverKind, onGiveWay?: Cover['onGiveWay']): ElementRef {
  return onGiveWay ? makeRef(kind, onGiveWay) : refs[kind];
}
