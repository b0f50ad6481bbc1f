import type { Point, Size } from '@/canvas/model/records';
import type { LayerFrame } from '../../stack/records';

const gap = 8;

/** Keeps a length within the room; a longer one is centred. */
const within = (start: number, length: number, room: number) =>
  length > room ? (room - length) / 2 : Math.min(room - length, Math.max(0, start));

export interface ToolPlaces {
  bar: Point;
  panel: Point;
}

/**
 * Places a layer's tools, in screen pixels from the node's upper left corner. The bar stands over the layer, or under
 * it where the node ends, and the open panel under the layer. Both may be wider than the node.
 */
export function placeTools(frame: LayerFrame, node: Size, bar: Size, panel: Size): ToolPlaces {
  const middle = (frame.x + frame.w / 2) * node.width;
  const [top, bottom] = [frame.y * node.height, (frame.y + frame.h) * node.height];
  const above = top - bar.height - gap;
  const isBelow = above < 0 && bottom + gap + bar.height + gap <= node.height;
  const barTop = above >= 0 ? above : isBelow ? bottom + gap : within(top + gap, bar.height, node.height);
  const panelTop = within(bottom + gap + (isBelow ? bar.height + gap : 0), panel.height, node.height);
  const across = ({ width }: Size) => within(middle - width / 2, width, node.width);
  // In a low node, or with a layer that fills it, bar and panel would cover each other.
  const isCovered = panelTop < barTop + bar.height + gap && panelTop + panel.height > barTop;
  return {
    bar: { x: across(bar), y: barTop },
    panel: { x: across(panel), y: isCovered ? barTop + bar.height + gap : panelTop },
  };
}
