import { newNodeSize } from '@/canvas/model/commands/addNodes';
import { sizeLikeMediumOf } from '@/canvas/model/mediaSize';
import { placeInView } from '@/canvas/model/placement/placeInView';
import type { CanvasNode, ContentNode, Point, Size } from '@/canvas/model/records';

const gap = 24;
const keyframeCount = 3;

/** A key frame takes the shape of its film. */
export const keyframeSize = (film: ContentNode | undefined): Size => sizeLikeMediumOf(film) ?? newNodeSize;

const columnHeight = ({ height }: Size) => keyframeCount * (height + gap) - gap;

/** The key frames stand in a column beside their film, and the text beside their middle. */
const textOffset = (frame: Size): Point => ({
  x: frame.width + gap,
  y: Math.round((columnHeight(frame) - newNodeSize.height) / 2),
});

/** Where the text goes, so that there is room for the key frames. */
export function placeFilmResult(nodes: CanvasNode[], film: ContentNode): Point {
  const frame = keyframeSize(film);
  const block = { width: frame.width + gap + newNodeSize.width, height: columnHeight(frame) };
  const { x, y } = placeInView({ nodes, anchorId: film.id, block, gap, anchorGap: 2 * gap });
  const offset = textOffset(frame);
  return { x: x + offset.x, y: y + offset.y };
}

/** The place of a key frame, from 0, beside the text. */
export function keyframePosition(text: Point, frame: Size, index: number): Point {
  const offset = textOffset(frame);
  return { x: text.x - offset.x, y: text.y - offset.y + index * (frame.height + gap) };
}
