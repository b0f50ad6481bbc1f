import type { MusicCover } from '../../model/musicWork';
import { buildMusicCoverSvg } from '../cover/coverShapes';
import { coverInk, coverPalette, coverShade } from '../cover/palettes';
import '../cover/cover.css';
import { mixColors, parseCssColor, type Rgba, toCssColor } from './cssColor';

const fallback: Rgba = { r: 74, g: 143, b: 199, a: 1 };
const fixed = (color: string) => parseCssColor(color) ?? fallback;

function rootColor(name: string): Rgba {
  return parseCssColor(getComputedStyle(document.documentElement).getPropertyValue(name)) ?? fallback;
}

async function loadMotif(cover: MusicCover, side: number): Promise<HTMLImageElement> {
  const markup = `<svg xmlns="http://www.w3.org/2000/svg" width="${side}" height="${side}" viewBox="0 0 100 100" preserveAspectRatio="xMidYMid slice" style="color:${coverInk}">${buildMusicCoverSvg(cover)}</svg>`;
  const image = new Image();
  image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(markup)}`;
  await image.decode();
  return image;
}

/** A cover as the card draws it, cut to the frame of a film. */
export async function renderCoverPng(
  cover: MusicCover,
  width = 1280,
  height = 720,
): Promise<Uint8Array<ArrayBuffer>> {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d');
  if (!context) throw new Error('无法创建画布');
  const [first, second] = coverPalette(cover.palette).map(rootColor) as [Rgba, Rgba];

  const side = Math.max(width, height);
  context.translate((width - side) / 2, (height - side) / 2);

  // The gradient runs as CSS lays one of 145°: its line reaches the corners.
  const angle = (145 * Math.PI) / 180;
  const [x, y] = [Math.sin(angle), -Math.cos(angle)];
  const half = (side * (Math.abs(x) + Math.abs(y))) / 2;
  const middle = side / 2;
  const ground = context.createLinearGradient(
    middle - x * half,
    middle - y * half,
    middle + x * half,
    middle + y * half,
  );
  ground.addColorStop(0, toCssColor(first));
  ground.addColorStop(1, toCssColor(mixColors(second, fixed(coverShade), 0.8)));
  context.fillStyle = ground;
  context.fillRect(0, 0, side, side);

  context.save();
  context.translate(0.2 * side, 0.1 * side);
  context.scale(1.2 * side, 0.9 * side);
  const light = mixColors(first, fixed(coverInk), 0.92);
  const highlight = context.createRadialGradient(0, 0, 0, 0, 0, 1);
  highlight.addColorStop(0, toCssColor(light));
  highlight.addColorStop(0.6, toCssColor({ ...light, a: 0 }));
  context.fillStyle = highlight;
  context.fillRect(-1, -1, 3, 3);
  context.restore();

  context.drawImage(await loadMotif(cover, side), 0, 0, side, side);
  const blob = await canvas.convertToBlob({ type: 'image/png' });
  return new Uint8Array(await blob.arrayBuffer());
}
