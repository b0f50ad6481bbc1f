import type { Edges } from '../overlays/place';

/**
 * What lies over the canvas, in the order in which it stands firm: each kind gives way to those before it.
 *
 * - `rail`: the window's own edges. It never gives way.
 * - `drawer`: a panel along a side of the window.
 * - `card`: hangs at a node and moves with the canvas: cards, tool panels.
 * - `console`, `strip` (what stands on the console), `controls` (the canvas's own bars).
 */
const order = ['rail', 'drawer', 'card', 'console', 'strip', 'controls'] as const;

export type CoverKind = (typeof order)[number];

interface Cover {
  element: HTMLElement;
  kind: CoverKind;
  onGiveWay?(givesWay: boolean): void;
}

const covers = new Set<Cover>();
const listeners = new Set<() => void>();
let canvas: HTMLElement | undefined;
let frame = 0;

const rankOf = ({ kind }: Cover) => order.indexOf(kind);

const areaOf = ({ left, top, right, bottom }: Edges) => Math.max(0, right - left) * Math.max(0, bottom - top);

const overlap = (a: Edges, b: Edges) =>
  a.right > b.left && a.left < b.right && a.bottom > b.top && a.top < b.bottom;

/** Where it lies in the window; nothing while it is put away. */
function placeOf({ element }: Cover): Edges | undefined {
  if (element.closest('[inert]')) return undefined;
  const place = element.getBoundingClientRect();
  return areaOf(place) > 0 ? place : undefined;
}

/** The largest part of the room on one side of what covers it. */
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

function canvasRoom(): Edges {
  if (canvas) return canvas.getBoundingClientRect();
  return { left: 0, top: 0, right: window.innerWidth, bottom: window.innerHeight };
}

/**
 * The part of the canvas that nothing covers, in the pixels of the window. A panel names its kind and size: then what
 * gives way to that kind is left out only as long as the rest has room for it.
 */
export function clearRoom(panel?: { kind: CoverKind; width: number; height: number }): Edges {
  const firmRanks = panel ? order.indexOf(panel.kind) : order.length;
  let room = canvasRoom();
  for (const cover of [...covers].sort((a, b) => rankOf(a) - rankOf(b))) {
    const place = cover.kind === 'card' ? undefined : placeOf(cover);
    if (!place) continue;
    const rest = roomBeside(room, place);
    const isEnough =
      !panel || (rest.right - rest.left >= panel.width && rest.bottom - rest.top >= panel.height);
    if (rankOf(cover) < firmRanks || isEnough) room = rest;
  }
  return room;
}

/** Where cards lie in the window. They move with the canvas, so no pan brings out what is under them. */
export function cardPlaces(): Edges[] {
  return [...covers].flatMap(cover => (cover.kind === 'card' && placeOf(cover)) || []);
}

/** What lies under something firmer hides until that is gone. */
function settle() {
  const placed = [...covers].flatMap(cover => {
    const place = placeOf(cover);
    return place ? { cover, place } : [];
  });
  for (const { cover, place } of placed) {
    const givesWay =
      cover.kind !== 'rail' &&
      placed.some(
        other =>
          other.cover.kind === 'card' && rankOf(other.cover) < rankOf(cover) && overlap(other.place, place),
      );
    if (givesWay === 'givesWay' in cover.element.dataset) continue;
    cover.element.toggleAttribute('data-gives-way', givesWay);
    cover.onGiveWay?.(givesWay);
  }
}

/** Call it when something may have come to lie elsewhere without changing its size: at the end of a move, not during it. */
export function coversMoved(): void {
  cancelAnimationFrame(frame);
  frame = requestAnimationFrame(() => {
    settle();
    for (const listener of listeners) listener();
  });
}

/** Hears when the clear room may be another. Answers how to stop. */
export function onCoversMoved(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

const sizes = typeof ResizeObserver === 'undefined' ? undefined : new ResizeObserver(coversMoved);

function watch(element: HTMLElement): () => void {
  sizes?.observe(element);
  coversMoved();
  return () => {
    sizes?.unobserve(element);
    coversMoved();
  };
}

/** The ref of the canvas itself. */
export function isCanvas(element: HTMLElement | null): (() => void) | undefined {
  if (!element) return undefined;
  canvas = element;
  const stop = watch(element);
  return () => {
    if (canvas === element) canvas = undefined;
    stop();
  };
}

type CoverRef = (element: HTMLElement | null) => (() => void) | undefined;

function makeRef(kind: CoverKind, onGiveWay?: Cover['onGiveWay']): CoverRef {
  return element => {
    if (!element) return undefined;
    const cover = { element, kind, onGiveWay };
    covers.add(cover);
    const stop = watch(element);
    return () => {
      covers.delete(cover);
      stop();
    };
  };
}

const refs = Object.fromEntries(order.map(kind => [kind, makeRef(kind)])) as Record<CoverKind, CoverRef>;

/**
 * Says that an element covers the canvas while it is there and not inert:
 *
 *     <aside ref={coversCanvas('drawer')}>
 *
 * It hides by itself while it gives way. With `onGiveWay` make the ref once, outside the component.
 */
export function coversCanvas(kind: CoverKind, onGiveWay?: Cover['onGiveWay']): CoverRef {
  return onGiveWay ? makeRef(kind, onGiveWay) : refs[kind];
}
