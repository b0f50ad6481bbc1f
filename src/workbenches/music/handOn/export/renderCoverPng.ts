import type { MusicCover } from '../../model/musicWork';
import { buildMusicCoverSvg } from '../cover/coverShapes';
import { coverInk, coverPalette, coverShade } from '../cover/palettes';
import '../cover/cover.css';
import { parseCssColor } from './cssColor';

function rootColor(name: string): string {
  const color = getComputedStyle(document.documentElement).getPropertyValue(name);
  return parseCssColor(color) ? color : '#4a8fc7';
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
  const [first = '', second = ''] = coverPalette(cover.palette).map(rootColor);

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
  ground.addColorStop(0, first);
  ground.addColorStop(1, `color-mix(in srgb, ${second} 80%, ${coverShade})`);
  context.fillStyle = ground;
  context.fillRect(0, 0, side, side);

  context.save();
  context.translate(0.2 * side, 0.1 * side);
  context.scale(1.2 * side, 0.9 * side);
  const light = `color-mix(in srgb, ${first} 92%, ${coverInk})`;
  const highlight = context.createRadialGradient(0, 0, 0, 0, 0, 1);
  highlight.addColorStop(0, light);
  highlight.addColorStop(0.6, `rgb(from ${light} r g b / 0)`);
  context.fillStyle = highlight;
  context.fillRect(-1, -1, 3, 3);
  context.restore();

  context.drawImage(await loadMotif(cover, side), 0, 0, side, side);
  const blob = await canvas.convertToBlob({ type: 'image/png' });
  return new Uint8Array(await blob.arrayBuffer());
}
