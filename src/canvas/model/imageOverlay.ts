import { attempt } from '@/common/attempt';

/** A drawing object as the image editor serialises it. */
export type OverlayObject = Record<string, unknown>;

/**
 * A drawing that lies over an image node without being part of the picture. Its places are in pixels of the source
 * image, so that it fits however large the editor shows the image.
 */
export interface ImageOverlayDoc {
  v: 1;
  /** The time when the drawing was captured. */
  t: number;
  srcW: number;
  srcH: number;
  objects: OverlayObject[];
}

/** The largest overlay that is stored: it is saved with the project each time. */
export const IMAGE_OVERLAY_MAX_BYTES = 1024 * 1024;

/** A mosaic patch keeps its place only. Its pixels are cut from the image again. */
const mosaicFields = [
  'type',
  'isImageEditorMosaic',
  'mosaicBlockSize',
  'left',
  'top',
  'width',
  'height',
  'scaleX',
  'scaleY',
  'angle',
  'flipX',
  'flipY',
  'originX',
  'originY',
  'opacity',
];

function round(value: unknown, digits: number): unknown {
  return typeof value === 'number' ? Math.round(value * 10 ** digits) / 10 ** digits : value;
}

export function isOverlayMosaic(object: OverlayObject): boolean {
  return object.isImageEditorMosaic === true;
}

function rescale(object: OverlayObject, factor: number): OverlayObject {
  const times = (field: string, digits: number) => {
    const value = object[field];
    return typeof value === 'number' ? { [field]: round(value * factor, digits) } : {};
  };
  return { ...object, ...times('left', 3), ...times('top', 3), ...times('scaleX', 6), ...times('scaleY', 6) };
}

/** An object in source pixels. `scale` is the number of editor pixels for each of them. */
export function normalizeOverlayObject(object: OverlayObject, scale: number): OverlayObject {
  const kept = isOverlayMosaic(object)
    ? Object.fromEntries(mosaicFields.filter(field => field in object).map(field => [field, object[field]]))
    : object;
  const normalized = rescale(kept, scale > 0 ? 1 / scale : 1);
  if ('angle' in kept) normalized.angle = round(kept.angle, 2);
  if (Array.isArray(kept.path)) {
    normalized.path = kept.path.map(command =>
      Array.isArray(command) ? command.map(value => round(value, 1)) : command,
    );
  }
  return normalized;
}

export function buildImageOverlay(capture: {
  objects: readonly OverlayObject[];
  scale: number;
  srcW: number;
  srcH: number;
  now: number;
}): ImageOverlayDoc {
  const { objects, scale, srcW, srcH, now } = capture;
  const normalized = objects.map(object => normalizeOverlayObject(object, scale));
  return { v: 1, t: now, srcW, srcH, objects: normalized };
}

/** The text to store and its size; nothing when nothing was drawn. */
export function encodeImageOverlay(overlay: ImageOverlayDoc): { json: string; bytes: number } | null {
  if (overlay.objects.length === 0) return null;
  const json = JSON.stringify(overlay);
  return { json, bytes: new TextEncoder().encode(json).length };
}

function isPositive(value: unknown): value is number {
  return typeof value === 'number' && value > 0;
}

export function parseImageOverlay(text: unknown): ImageOverlayDoc | null {
  if (typeof text !== 'string' || !text) return null;
  const stored: Partial<ImageOverlayDoc> = attempt(() => JSON.parse(text)) ?? {};
  const { v, t, srcW, srcH, objects } = stored;
  if (v !== 1 || !Array.isArray(objects) || objects.length === 0) return null;
  if (!isPositive(srcW) || !isPositive(srcH)) return null;
  return { v, t: typeof t === 'number' ? t : 0, srcW, srcH, objects };
}

/** Whether an overlay belongs to an image of this size. Decoders may differ by a pixel. */
export function overlayMatchesSource(
  { srcW, srcH }: ImageOverlayDoc,
  width: number,
  height: number,
): boolean {
  return Math.abs(srcW - width) <= 1 && Math.abs(srcH - height) <= 1;
}

/** The objects in editor pixels again. */
export function scaleOverlayObjects({ objects }: ImageOverlayDoc, scale: number): OverlayObject[] {
  return objects.map(object => rescale(object, scale > 0 ? scale : 1));
}
