/*
 * Applies a linear map to animation keys, either to the times of every property or to the values
 * of one. Both functions take a property's channels apart, build new keys from the old ones and
 * hand them to `withPropertyChannels`, which gives the new animations. Bezier handles are offsets
 * from their key, so they take the factor but never the shift.
 */
import type { ElementAnimations, KeyframeHandle } from '../model/keyframes';
import { type MediaTime, toMediaTime } from '../model/time';
import {
  type AnyKey,
  isScalarChannel,
  mapChannels,
  mapKeys,
  normalizeScalarChannel,
  type PropertyAddress,
  propertyChannels,
  withPropertyChannels,
} from './channels';

/** Every key at `time × factor + shift`. Keys that leave the element stay, and go on shaping the curve within it. */
export function remapKeyframeTimes({
  animations,
  factor = 1,
  shift = 0,
}: {
  animations: ElementAnimations;
  factor?: number;
  shift?: MediaTime;
}): ElementAnimations | undefined {
  // With factor 2 and shift 100, a key at 50 with `dt` 10 moves to 200 with `dt` 20. The handle's
  // end, once at 60, is then at 220, which is also 60 × 2 + 100.
  const stretch = (handle?: KeyframeHandle) => handle && { ...handle, dt: handle.dt * factor };
  const remap = (key: AnyKey): AnyKey => ({
    ...key,
    time: toMediaTime({ time: key.time * factor + shift }),
    ...('segmentToNext' in key && {
      leftHandle: stretch(key.leftHandle),
      rightHandle: stretch(key.rightHandle),
    }),
  });
  let result: ElementAnimations | undefined;
  for (const propertyPath of Object.keys(animations)) {
    const channels = mapChannels(propertyChannels({ animations, propertyPath }), channel =>
      mapKeys(channel, keys => keys.map(remap)),
    );
    // Starts from undefined and grows by one property a round, so animations without properties
    // give undefined.
    result = withPropertyChannels({ animations: result, propertyPath }, channels);
  }
  return result;
}

/** Every key of a number at `value × factor + shift`. */
export function remapKeyframeValues(
  property: PropertyAddress,
  factor: number,
  shift: number,
): ElementAnimations | undefined {
  const { value: channel } = propertyChannels(property);
  // Text, switches and colours have no single number to scale, so their animations come back as
  // they were.
  if (!isScalarChannel(channel)) return property.animations;
  const stretch = (handle?: KeyframeHandle) => handle && { ...handle, dv: handle.dv * factor };
  const keys = channel.keys.map(key => ({
    ...key,
    value: key.value * factor + shift,
    leftHandle: stretch(key.leftHandle),
    rightHandle: stretch(key.rightHandle),
  }));
  return withPropertyChannels(property, { value: normalizeScalarChannel({ channel: { ...channel, keys } }) });
}
