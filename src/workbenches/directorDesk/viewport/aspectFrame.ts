/** The aspect ratios for a shot. "auto" takes the free space between the side bars. */
export const aspectPresets = [
  { id: 'auto', label: '自动' },
  { id: '1:1', label: '1:1', ratio: 1 },
  { id: '2:1', label: '2:1', ratio: 2 },
  { id: '3:4', label: '3:4', ratio: 3 / 4 },
  { id: '4:3', label: '4:3', ratio: 4 / 3 },
  { id: '16:9', label: '16:9', ratio: 16 / 9 },
  { id: '21:9', label: '21:9', ratio: 21 / 9 },
  { id: '9:16', label: '9:16', ratio: 9 / 16 },
] as const satisfies readonly AspectPreset[];

export interface AspectPreset {
  id: string;
  label: string;
  /** Width to height. */
  ratio?: number;
}

const presetOf = (id: string): AspectPreset | undefined => aspectPresets.find(preset => preset.id === id);

/** In CSS pixels from the viewport's top left corner. */
export interface AspectFrameRect {
  width: number;
  height: number;
  left: number;
  top: number;
}

/** The space at each side that the frame leaves free, beyond its margin. */
export interface ViewportInsets {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

const margin = 40;
const noInsets: ViewportInsets = { left: 0, right: 0, top: 0, bottom: 0 };
const besideSideBars: ViewportInsets = { ...noInsets, left: 220, right: 300 };

const besideTree: ViewportInsets = { ...noInsets, left: 220 };

/** The space that the side bars take. A narrow window has no inspector. */
export function viewportInsets(areSideBarsCollapsed: boolean, isNarrow = false): ViewportInsets {
  if (areSideBarsCollapsed) return noInsets;
  return isNarrow ? besideTree : besideSideBars;
}

/**
 * The largest frame of an aspect ratio between the side bars and above the toolbar. Captures contain exactly the framed
 * part.
 */
export function computeAspectFrame(
  id: string,
  viewportWidth: number,
  viewportHeight: number,
  bottomReserve = margin,
  insets: ViewportInsets = noInsets,
): AspectFrameRect | undefined {
  const ratio = presetOf(id)?.ratio;
  if (!ratio) return undefined;
  const left = margin + insets.left;
  const top = margin + insets.top;
  const usableWidth = Math.max(viewportWidth - margin - insets.right - left, 0);
  const usableHeight = Math.max(viewportHeight - Math.max(bottomReserve, margin) - insets.bottom - top, 0);
  const width = usableHeight && Math.min(usableWidth, usableHeight * ratio);
  const height = width / ratio;
  return {
    width,
    height,
    left: left + (usableWidth - width) / 2,
    top: top + (usableHeight - height) / 2,
  };
}

/**
 * The tolerance within which a picture is cut to a usual ratio. Others take it for that ratio, and would show stripes
 * beside it.
 */
const nearly = 0.025;

/** The part of the viewport that a picture shows: the frame, else the space between the side bars. */
export function computePictureRegion(
  id: string,
  viewportWidth: number,
  viewportHeight: number,
  bottomReserve?: number,
  insets: ViewportInsets = noInsets,
): AspectFrameRect {
  const frame = computeAspectFrame(id, viewportWidth, viewportHeight, bottomReserve, insets);
  if (frame && frame.width > 0) return frame;
  const [freeWidth, height] = [viewportWidth - insets.left - insets.right, Math.max(1, viewportHeight)];
  const free =
    freeWidth > 0
      ? { left: insets.left, top: 0, width: freeWidth, height }
      : { left: 0, top: 0, width: Math.max(1, viewportWidth), height };
  const shape = free.width / free.height;
  const ratio =
    aspectPresets
      .flatMap(preset => ('ratio' in preset ? preset.ratio : []))
      .find(usual => Math.abs(shape / usual - 1) <= nearly) ?? shape;
  const cut = {
    width: Math.min(free.width, free.height * ratio),
    height: Math.min(free.height, free.width / ratio),
  };
  return {
    ...cut,
    left: free.left + (free.width - cut.width) / 2,
    top: free.top + (free.height - cut.height) / 2,
  };
}

export const aspectReadout = (id: string) =>
  id === 'auto' ? 'AUTO' : (presetOf(id)?.label ?? id).toUpperCase();
