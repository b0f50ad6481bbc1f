/*
 * Turns the colour stops of a parsed CSS gradient into the colour and offset pairs that a canvas
 * gradient accepts. resolveColorStops drives it: stops are written out as text with their share of
 * the gradient's length, gaps in the offsets are filled, transparent stops borrow a colour, and
 * the offsets are finally made ascending and clamped. The number and order of stops must not
 * change after the gaps are filled, since offsets are matched to stops by index.
 */
import type { ColorStop } from 'gradient-parser';
import { clamp, lerp } from '../model/numbers';
import { resolveLength } from './lengths';

export interface CanvasStop {
  color: string;
  offset: number;
}

const NUMBER = String.raw`\s*(\d*\.?\d+)\s*`;
const RGB = new RegExp(String.raw`^rgb\(${NUMBER},${NUMBER},${NUMBER}\)$`);
const RGBA = new RegExp(String.raw`^rgba\(${NUMBER},${NUMBER},${NUMBER},${NUMBER}\)$`);

/** Reads hex colours of 3, 6 and 8 digits, `rgb()` and `rgba()`; null for anything else. */
export function parseStopColor({
  color,
}: {
  color: string;
}): { r: number; g: number; b: number; a: number } | null {
  const text = color.trim().toLowerCase();
  const hex = /^#([\da-f]{3}|[\da-f]{6}|[\da-f]{8})$/.exec(text)?.[1];
  if (hex) {
    // Three digits are doubled one by one, so `#f80` reads as `ff8800`. Only eight digits give a
    // fourth pair; without it alpha falls back to 255, which the division turns into 1.
    const pairs = (hex.length === 3 ? hex.replace(/./g, '$&$&') : hex).match(/../g) ?? [];
    const [r = 0, g = 0, b = 0, alpha = 255] = pairs.map(pair => Number.parseInt(pair, 16));
    return { r, g, b, a: alpha / 255 };
  }
  const match = RGB.exec(text) ?? RGBA.exec(text);
  if (!match) return null;
  const [r = 0, g = 0, b = 0, a = 1] = match.slice(1).map(Number);
  return { r, g, b, a };
}

function isTransparent(color: string): boolean {
  return color.trim().toLowerCase() === 'transparent' || parseStopColor({ color })?.a === 0;
}

/** A canvas fades to "transparent" through grey, so such a stop borrows the nearest visible colour. */
export function fixTransparentStops<Stop extends { color: string }>({
  stops,
}: {
  stops: readonly Stop[];
}): Stop[] {
  // Colour names and `hsl()` give null here as well, so they are never borrowed from.
  const visible = stops.map(({ color }) => (isTransparent(color) ? null : parseStopColor({ color })));
  return stops.map((stop, index) => {
    // An earlier colour wins over a later one, however close: between `#ff0000` and `#0000ff` a
    // transparent stop becomes `rgba(255,0,0,0)`.
    const lent =
      isTransparent(stop.color) &&
      (visible.slice(0, index).findLast(Boolean) ?? visible.slice(index).find(Boolean));
    return { ...stop, color: lent ? `rgba(${lent.r},${lent.g},${lent.b},0)` : stop.color };
  });
}

function colorText(stop: ColorStop): string {
  switch (stop.type) {
    case 'hex':
      return `#${stop.value}`;
    case 'rgb':
    case 'rgba':
      return `${stop.type}(${stop.value.join(',')})`;
    case 'hsl':
    case 'hsla': {
      const [hue, saturation, lightness, alpha = 1] = stop.value;
      return `hsla(${hue},${saturation}%,${lightness}%,${alpha})`;
    }
    default:
      return stop.value;
  }
}

/** The ends default to 0 and 1; stops without a position spread evenly between their placed neighbours. */
function fillOffsets(given: (number | undefined)[]): number[] {
  const placed = given.flatMap((offset, index) => {
    if (offset !== undefined) return [{ index, offset }];
    if (index === 0) return [{ index, offset: 0 }];
    return index === given.length - 1 ? [{ index, offset: 1 }] : [];
  });
  return placed.flatMap((to, position) => {
    const from = placed[position - 1];
    if (!from) return [to.offset];
    const steps = to.index - from.index;
    // For five stops with only the third placed, at 0.4, the anchors are 0, 0.4 and 1, which gives
    // 0, 0.2, 0.4, 0.7 and 1.
    return Array.from({ length: steps }, (_, step) => lerp(from.offset, to.offset, (step + 1) / steps));
  });
}

/** Stops as a canvas takes them: within 0 to 1, and none before the one that precedes it. */
export function resolveColorStops({
  colorStops,
  gradientLength,
}: {
  colorStops: readonly ColorStop[];
  gradientLength: number;
}): CanvasStop[] {
  const stops = colorStops.flatMap(stop =>
    (stop.length2 ? [stop.length, stop.length2] : [stop.length]).map(length => {
      const pixels = resolveLength(length, gradientLength);
      // A length of 0 skips the division, so a gradient without extent gets 0 here instead of NaN;
      // undefined passes through for fillOffsets.
      return { color: colorText(stop), offset: pixels && pixels / gradientLength };
    }),
  );
  const offsets = fillOffsets(stops.map(({ offset }) => offset));
  return fixTransparentStops({ stops }).map(({ color }, index) => ({
    color,
    offset: clamp(Math.max(...offsets.slice(0, index + 1)), 0, 1),
  }));
}
