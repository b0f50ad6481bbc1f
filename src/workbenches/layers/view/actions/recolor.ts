import { clampUnit } from '@/common/numbers';
import type { RgbaPixels } from '@/storage/media/pixels/masks';

export interface RecolorOptions {
  /** The new colour: "#" and six digits. */
  color: string;
  /** From 0 to 1. At a high strength, whites, greys and blacks take the colour too. */
  strength: number;
}

type Triple = readonly [number, number, number];

/** Hue, saturation and lightness, each from 0 to 1. */
function toHsl(r: number, g: number, b: number): Triple {
  const [most, least] = [Math.max(r, g, b) / 255, Math.min(r, g, b) / 255];
  const [range, lightness] = [most - least, (most + least) / 2];
  if (range === 0) return [0, 0, lightness];
  const saturation = range / (1 - Math.abs(2 * lightness - 1));
  const [red, green, blue] = [r / 255, g / 255, b / 255];
  const sector =
    most === red
      ? (green - blue) / range + 6
      : most === green
        ? (blue - red) / range + 2
        : (red - green) / range + 4;
  return [(sector % 6) / 6, saturation, lightness];
}

function channel(hue: number, saturation: number, lightness: number, offset: number): number {
  const place = (offset + hue * 12) % 12;
  const reach = saturation * Math.min(lightness, 1 - lightness);
  return 255 * (lightness - reach * Math.max(-1, Math.min(place - 3, 9 - place, 1)));
}

/** Up to the first saturation a colour counts as grey and stays; from the second on it is changed fully. */
const [greyUpTo, colourFrom] = [0.08, 0.25];

/**
 * Gives a picture another colour and keeps its light and shade: the lightness of all pixels is shifted by the same
 * amount, so that their mean is that of the new colour. Changes the pixels in place.
 */
export function recolorPixels({ data }: RgbaPixels, { color, strength }: RecolorOptions): void {
  const digits = Number.parseInt(color.slice(1), 16);
  const [hue, saturation, lightness] = toHsl(digits >> 16, (digits >> 8) & 255, digits & 255);
  const least = clampUnit(strength);
  const weights = new Float32Array(data.length / 4);
  const lights = new Float32Array(weights.length);
  let [weighted, total] = [0, 0];
  for (let pixel = 0, at = 0; at < data.length; pixel++, at += 4) {
    const alpha = data[at + 3] ?? 0;
    if (alpha === 0) continue;
    const [, own, light] = toHsl(data[at] ?? 0, data[at + 1] ?? 0, data[at + 2] ?? 0);
    const weight = Math.max(least, clampUnit((own - greyUpTo) / (colourFrom - greyUpTo)));
    weights[pixel] = weight;
    lights[pixel] = light;
    weighted += light * weight * alpha;
    total += weight * alpha;
  }
  if (total === 0) return;
  const shift = lightness - weighted / total;
  for (let pixel = 0, at = 0; at < data.length; pixel++, at += 4) {
    const weight = weights[pixel] ?? 0;
    if (weight === 0) continue;
    const light = clampUnit((lights[pixel] ?? 0) + shift);
    const mix = (index: number, offset: number) =>
      Math.round((data[index] ?? 0) * (1 - weight) + channel(hue, saturation, light, offset) * weight);
    data[at] = mix(at, 0);
    data[at + 1] = mix(at + 1, 8);
    data[at + 2] = mix(at + 2, 4);
  }
}
