import type { Box } from '@/canvas/model/geometry';
import { openDocument } from '@/canvas/model/openDocument';
import { overlaps } from '@/canvas/model/placement/boxSearch';
import type { Point, Size } from '@/canvas/model/records';
import { clamp } from '@/common/numbers';
import { together } from '@/common/together';
import { onCoversMoved } from '@/kit/covers/covers';
import { projection } from '../../flow/projection/projection';
import { canvasViewport } from '../../flow/viewport/canvasViewport';
import { onScreen } from '../../flow/viewport/viewMath';

const margin = 12;
const gap = 8;

/** A box of the canvas in the pixels of its pane. */
export const onPane = (box: Box): Box => onScreen(box, canvasViewport.current());

/** Centred above the selection, and inside the room as far as it fits. */
export function placeAboveSelection(selection: Box, bar: Size, room: Box): Point {
  const [left, top] = [room.x + margin, room.y + margin];
  const [right, bottom] = [room.x + room.width - margin, room.y + room.height - margin];
  const centred = selection.x + (selection.width - bar.width) / 2;
  return {
    x:
      right - bar.width < left
        ? room.x + (room.width - bar.width) / 2
        : clamp(centred, left, right - bar.width),
    y: clamp(selection.y - gap - bar.height, top, bottom - bar.height),
  };
}

type Place = (bounds: Box, size: Size) => Point;

/** The bar's place: in the middle at the top, or beside the selection if it would cover that and `room` allows it. */
export function placeAtTop(selection: Box, bar: Size, middle: number, room: Box): Point {
  const place = { x: middle - bar.width / 2, y: margin };
  if (!overlaps(selection, { ...place, ...bar })) return place;
  const isNearer = (a: number, b: number) => Math.abs(a - place.x) - Math.abs(b - place.x);
  const [beside = place.x] = [selection.x - gap - bar.width, selection.x + selection.width + gap]
    .filter(x => x >= room.x + gap && x + bar.width + gap <= room.x + room.width)
    .sort(isNearer);
  return { x: beside, y: margin };
}

/** The place is written to the element, so that a pan draws nothing anew. Answers how to stop. */
function keepAtSelection(element: HTMLElement, place: Place): () => void {
  let bounds: Box | undefined;
  let size: Size;
  function move() {
    element.style.visibility = bounds ? '' : 'hidden';
    if (!bounds) return;
    const { x, y } = place(bounds, size);
    element.style.translate = `${Math.round(x)}px ${Math.round(y)}px`;
  }
  function measure() {
    bounds = canvasViewport.boundsOf(openDocument.selectedNodeIds);
    size = { width: element.offsetWidth, height: element.offsetHeight };
    move();
  }
  let layout = projection.layout();
  const observer = new ResizeObserver(measure);
  const stop = together(
    canvasViewport.subscribe(move),
    onCoversMoved(move),
    openDocument.subscribe('selectedNodeIds', measure),
    projection.subscribe(() => {
      if (layout === projection.layout()) return;
      layout = projection.layout();
      measure();
    }),
    () => observer.disconnect(),
  );
  measure();
  observer.observe(element);
  return stop;
}

/** Makes a ref that keeps its element at the selection. `place` gets the selection's box on the canvas. */
export const followSelection = (place: Place) => (element: HTMLElement | null) =>
  element ? keepAtSelection(element, place) : undefined;
