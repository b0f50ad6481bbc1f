import { isEqual } from '@/canvas/model/plainValues';
import type { Layer, LayerStack } from '../../stack/records';
import { findLayer, patchLayer } from '../../stack/stack';

function differenceOf(from: Layer, to: Layer): Partial<Layer> {
  const keys = Object.keys({ ...from, ...to }) as (keyof Layer)[];
  return Object.fromEntries(keys.filter(key => !isEqual(from[key], to[key])).map(key => [key, to[key]]));
}

/**
 * Repeats on a stack the changes that lead from the layers `from` to `to`. Layers added to the stack since stay, and
 * removed ones don't come back.
 */
export function carryOver(stack: LayerStack, from: Layer[], to: Layer[]): LayerStack {
  const layers = to.flatMap(layer => {
    const before = findLayer({ layers: from }, layer.id);
    if (!before) return findLayer(stack, layer.id) ?? layer;
    return findLayer(patchLayer(stack, layer.id, differenceOf(before, layer)), layer.id) ?? [];
  });
  for (const [at, layer] of stack.layers.entries()) {
    if (findLayer({ layers: [...from, ...layers] }, layer.id)) continue;
    const below = stack.layers.slice(0, at);
    const place = layers.findLastIndex(({ id }) => findLayer({ layers: below }, id));
    layers.splice(place + 1, 0, layer);
  }
  return { ...stack, layers };
}

/** Whether a stack still has every layer that was changed. */
export const holdsAllChanged = (stack: LayerStack, from: Layer[], to: Layer[]): boolean =>
  to.every(layer => {
    const before = findLayer({ layers: from }, layer.id);
    return !before || isEqual(before, layer) || findLayer(stack, layer.id);
  });
