import type { VideoSample } from 'mediabunny';
import type { CanvasSize } from '../../../model/project';
import { findVisibleItems, fullOutputTransform } from '../../../render/compositor/placement';
import type { CompositorFrame, CompositorItem, CompositorTexture } from '../../../render/compositor/records';
import { layerTransformKey, textureSourceKey } from '../../../render/frame/contentKeys';
import type { Film } from './films';
import { isYuvSample } from './samples';

/** A frame to compose, with the films that it may show. */
export interface Scene {
  frame: CompositorFrame;
  textures: CompositorTexture[];
  films: Film[];
}

/** A scene taken apart into films that needn't be painted, and the rest that lies over them. */
export interface Layers {
  /** Untouched films that fill the picture. The first is opaque. */
  base: VideoSample;
  mixed: { sample: VideoSample; opacity: number }[];
  above: Scene | null;
}

const isLaidOver = (item: CompositorItem) => item.type === 'layer' && item.blendMode === 'normal';

/** Null for a scene that has to be painted whole. `size` is the encoder's. */
export function takeApart({ frame, textures, films }: Scene, size: CanvasSize): Layers | null {
  const { items, isCovered } = findVisibleItems(frame);
  if (!isCovered || !items.every(isLaidOver)) return null;
  const layers = items.filter(item => item.type === 'layer');
  const filling = layerTransformKey(fullOutputTransform(size));

  const untouched: Layers['mixed'] = [];
  for (const { textureId, transform, mask, effectPassGroups, opacity } of layers) {
    const texture = textures.find(({ id }) => id === textureId);
    const film = films.find(({ canvas }) => texture?.kind === 'external' && texture.source === canvas);
    if (!film || mask || effectPassGroups.length > 0) break;
    if (layerTransformKey(transform) !== filling || !isYuvSample(film.sample, size)) break;
    untouched.push({ sample: film.sample, opacity });
  }
  const [first, ...mixed] = untouched;
  if (!first) return null;

  const rest = layers.slice(untouched.length);
  const used = new Set(rest.flatMap(({ textureId, mask }) => [textureId, mask?.textureId]));
  const texturesAbove = textures.filter(({ id }) => used.has(id));
  // In a dissolve, the film at the bottom may be drawn once more.
  const isPainted = ({ canvas, sample }: Film) =>
    !untouched.some(film => film.sample === sample) ||
    texturesAbove.some(texture => texture.kind === 'external' && texture.source === canvas);
  const above = {
    frame: { ...frame, items: rest },
    textures: texturesAbove,
    films: films.filter(isPainted),
  };
  return { base: first.sample, mixed, above: rest.length > 0 ? above : null };
}

/** Scenes of equal keys have equal pixels. */
export function sceneKey({ frame, textures }: Scene): string {
  const contents = textures.map(texture =>
    texture.kind === 'rendered' ? texture.contentHash : textureSourceKey(texture),
  );
  return JSON.stringify([frame.items, contents]);
}
