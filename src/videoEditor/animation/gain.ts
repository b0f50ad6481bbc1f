import type { AudibleElement } from '../model/elements';
import { clamp } from '../model/numbers';
import { dbToAmplitude, elementFades, elementVolumeDb } from '../model/sound';
import { mediaTimeFromSeconds, TICKS_PER_SECOND } from '../model/time';
import { hasPropertyKeyframes } from './readKeyframes';
import { sampleAnimatedProperty } from './sample';

// Sound counts in seconds, and so do the times here.

export type GainElement = Pick<AudibleElement, 'params' | 'animations' | 'duration' | 'fadeIn' | 'fadeOut'>;

/** Whether the gain has to be followed over time. Otherwise that at the start holds throughout. */
export function hasGainAutomation({ element }: { element: GainElement }): boolean {
  const { fadeIn, fadeOut } = elementFades(element);
  return (
    fadeIn > 0 ||
    fadeOut > 0 ||
    hasPropertyKeyframes({ animations: element.animations, propertyPath: 'volume' })
  );
}

const ramp = (distance: number, length: number) => (length > 0 ? clamp(distance / length, 0, 1) : 1);

/** The linear factor of volume and fades. The element's own "muted" isn't part of it: callers leave such elements out. */
export function elementGainAt({
  element,
  trackMuted = false,
  localTime,
}: {
  element: GainElement;
  trackMuted?: boolean;
  localTime: number;
}): number {
  if (trackMuted) return 0;
  const db = sampleAnimatedProperty({
    animations: element.animations,
    propertyPath: 'volume',
    localTime: mediaTimeFromSeconds({ seconds: localTime }),
    fallbackValue: elementVolumeDb(element),
  });
  const { fadeIn, fadeOut } = elementFades(element);
  const ticks = localTime * TICKS_PER_SECOND;
  return dbToAmplitude(db) * ramp(ticks, fadeIn) * ramp(element.duration - ticks, fadeOut);
}
