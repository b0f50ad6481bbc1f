/*
 * Makes preview pictures of graphics as data URLs. A request is completed with the default params,
 * looked up in a cache shared by the whole module, and drawn only when it isn't there. Without a
 * 2D canvas the result is an SVG with the graphic's name instead.
 */
import type { ElementParams } from '../model/params';
import { withParamDefaults } from '../params/definitions';
import { GRAPHIC_SOURCE_SIZE, getGraphicDefinition } from './graphicRegistry';

const thumbnails = new Map<string, string>();

/** A rounded square with the name, as an SVG data URL. */
export function graphicPlaceholderSvg({ name, size }: { name: string; size: number }): string {
  // The ampersand goes first; otherwise the one in "&lt;" would be escaped again.
  const text = name.replaceAll('&', '&amp;').replaceAll('<', '&lt;');
  const svg = [
    `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}" viewBox="0 0 ${size} ${size}">`,
    `<rect width="${size}" height="${size}" rx="${size / 8}" fill="white" fill-opacity="0.12"/>`,
    '<text x="50%" y="50%" dominant-baseline="middle" text-anchor="middle" fill="white"',
    ` font-family="sans-serif" font-size="${Math.max(12, size / 6)}">${text}</text></svg>`,
  ].join('');
  return `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`;
}

/** A PNG data URL, drawn once for each shape, params and size; the placeholder where nothing can draw. */
export function renderGraphicThumbnail({
  definitionId,
  params,
  size = GRAPHIC_SOURCE_SIZE,
}: {
  definitionId: string;
  params?: ElementParams;
  size?: number;
}): string {
  const definition = getGraphicDefinition({ definitionId });
  const resolvedParams = { ...withParamDefaults(definition.params), ...params };
  // Built from the completed params, so leaving out a param and passing its default share one
  // entry.
  const key = JSON.stringify({ definitionId, resolvedParams, size });
  const cached = thumbnails.get(key);
  if (cached) return cached;

  const ctx = typeof document === 'undefined' ? null : document.createElement('canvas').getContext('2d');
  // The placeholder isn't cached, so a later call tries to draw again.
  if (!ctx) return graphicPlaceholderSvg({ name: definition.name, size });

  ctx.canvas.width = size;
  ctx.canvas.height = size;
  definition.render({ ctx, params: resolvedParams, width: size, height: size });
  const url = ctx.canvas.toDataURL('image/png');
  thumbnails.set(key, url);
  return url;
}
