import { remapKeyframeTimes } from '../../animation/remapKeyframes';
import { type ElementPatch, isAudibleElement, type TimelineElement } from '../../model/elements';
import { elementFades, shareFades } from '../../model/sound';
import type { MediaTime } from '../../model/time';

// What else changes with an element's length: keyframes stay with the pictures that they were set on.

/** Fades keep their seconds. Where a shortened clip has no room for them, they share what there is. */
export function fitFades(element: TimelineElement, duration: MediaTime): ElementPatch {
  if (!isAudibleElement(element) || duration >= element.duration) return {};
  const { fadeIn, fadeOut } = shareFades({ ...elementFades(element), duration });
  return { fadeIn: fadeIn || undefined, fadeOut: fadeOut || undefined };
}

export function followTrim(
  element: TimelineElement,
  { startTime, duration }: Pick<TimelineElement, 'startTime' | 'duration'>,
): ElementPatch {
  const { animations } = element;
  const shift = element.startTime - startTime;
  return {
    ...(animations && { animations: shift ? remapKeyframeTimes({ animations, shift }) : animations }),
    // A preview keeps what an earlier move of the same gesture has set, unless it is named again.
    ...(isAudibleElement(element) && { fadeIn: element.fadeIn, fadeOut: element.fadeOut }),
    ...fitFades(element, duration),
  };
}

export function followSpeed(element: TimelineElement, duration: MediaTime): ElementPatch {
  const { animations } = element;
  if (duration === element.duration) return {};
  return {
    ...(animations && {
      animations: remapKeyframeTimes({ animations, factor: duration / element.duration }),
    }),
    ...fitFades(element, duration),
  };
}
