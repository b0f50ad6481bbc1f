import type { Canvas, FabricImage, FabricObject, IText } from 'fabric';
import type { loadFabric } from '../../fabric/loadFabric';
import type { Rect } from '../records';
import { centreOf, contains, holds } from './geometry';

export type Fabric = Awaited<ReturnType<typeof loadFabric>>;

/** The panel's own fields on the canvas' objects. */
interface ObjectMarks {
  /** Marks the photo that is retouched. */
  isBase?: boolean;
  isAnnotation?: boolean;
  /** Marks a result beside the photo. `draftNodeId` is its node. */
  isDraftResult?: boolean;
  draftNodeId?: string;
  /** Marks the frame that chooses a part to crop or capture. */
  isFrameBox?: boolean;
  /** The id of an arrow. The arrow's text has it as `annOwner`. */
  annId?: string;
  annOwner?: string;
  /** The ends of an arrow, relative to its centre. */
  annTailX?: number;
  annTailY?: number;
  annTipX?: number;
  annTipY?: number;
}

export const keptMarks: (keyof ObjectMarks)[] = [
  ...(['isBase', 'isAnnotation', 'annId', 'annOwner'] as const),
  ...(['annTailX', 'annTailY', 'annTipX', 'annTipY'] as const),
];

export const marksOf = (object: FabricObject): ObjectMarks => object as ObjectMarks;
export const isImageObject = (object: FabricObject | undefined): object is FabricImage =>
  Boolean(object?.isType('Image'));
export const isTextObject = (object: FabricObject | undefined): object is IText =>
  Boolean(object?.isType('IText'));
export const isBase = (object: FabricObject) => Boolean(marksOf(object).isBase);
export const isFrameBox = (object: FabricObject) => Boolean(marksOf(object).isFrameBox);
export const draftNodeIdOf = (object: FabricObject) =>
  marksOf(object).isDraftResult ? marksOf(object).draftNodeId : undefined;

/** Whether the user has added an object: a mark or a copy of a picture. */
export const isMarkupObject = (object: FabricObject) =>
  !isBase(object) && !isFrameBox(object) && !marksOf(object).isDraftResult;

export const boxOf = (object: FabricObject): Rect => {
  const { left, top, width, height } = object.getBoundingRect();
  return { left, top, width, height };
};

/** Finds the texts of the given arrows; on the whiteboard also the arrows of the given texts. */
function partnersOf(some: readonly FabricObject[], all: readonly FabricObject[], isBoard: boolean) {
  const arrows = new Set(some.flatMap(object => marksOf(object).annId ?? []));
  const owners = new Set(some.flatMap(object => (isBoard && marksOf(object).annOwner) || []));
  const isPartner = ({ annId = '', annOwner = '' }: ObjectMarks) => arrows.has(annOwner) || owners.has(annId);
  return all.filter(object => !some.includes(object) && isPartner(marksOf(object)));
}

/** The objects to delete with the selected ones: an arrow's text goes with the arrow. */
export function collectDeletable(
  selected: readonly FabricObject[],
  all: readonly FabricObject[],
  isBoard = false,
) {
  const deletable = selected.filter(object => !isBase(object) && !isFrameBox(object));
  return [...deletable, ...partnersOf(deletable, all, isBoard)];
}

/** The objects that move together with one: an arrow's text, and all marks on a picture. */
export function followersOf(
  moved: FabricObject,
  all: readonly FabricObject[],
  isBoard = false,
): FabricObject[] {
  if (!isImageObject(moved)) return partnersOf([moved], all, isBoard);
  const liesOnIt = (object: FabricObject, at: number) => {
    if (object === moved || !isMarkupObject(object)) return false;
    const centre = centreOf(boxOf(object));
    const below = all.slice(0, at).findLast(other => isImageObject(other) && contains(boxOf(other), centre));
    return below === moved;
  };
  const direct = all.filter(liesOnIt);
  const names = new Set(direct.flatMap(object => marksOf(object).annId ?? marksOf(object).annOwner ?? []));
  const belongs = (object: FabricObject) =>
    object !== moved && names.has(marksOf(object).annId ?? marksOf(object).annOwner ?? '');
  return all.filter(object => direct.includes(object) || belongs(object));
}

/** Removes the handles that would rotate or distort a picture. */
export function lockImageControls(image: FabricObject): void {
  image.set({ lockRotation: true, lockScalingFlip: true });
  image.setControlsVisibility({ mtr: false, ml: false, mr: false, mt: false, mb: false });
}

/**
 * Makes a selection by dragging take only pictures that lie completely in it. The photo lies under all marks, and would
 * otherwise always be selected.
 */
export function restrictMarqueeImages(canvas: Canvas): void {
  const collect = canvas.collectObjects.bind(canvas);
  canvas.collectObjects = (rect, options) => {
    if (rect.width === 0 && rect.height === 0) return collect(rect, options);
    return collect(rect, options).filter(
      object => !isImageObject(object as FabricObject) || holds(rect, boxOf(object as FabricObject)),
    );
  };
}
