import type { TimelineElement } from '../model/elements';
import { ZERO_TIME } from '../model/time';
import { type AnyKey, type PropertyAddress, propertyChannels, withPropertyChannels } from './channels';
import { keepShownValue } from './splitAnimations';

/** A trim keeps the keyframes that it cuts off, since they may come back. */
function areUnseen(property: PropertyAddress, { duration }: TimelineElement): boolean {
  const channels = Object.values(propertyChannels(property));
  const times = channels.flatMap(({ keys }: { keys: readonly AnyKey[] }) => keys.map(({ time }) => time));
  return times.length > 0 && (Math.max(...times) < 0 || Math.min(...times) > duration);
}

/**
 * The element as an edit of the property takes it. Unseen keyframes show one value throughout, which becomes the
 * element's own: beside a new keyframe they would animate the clip.
 */
export function withoutUnseenKeyframes<Element extends TimelineElement>(
  element: Element,
  propertyPath: string,
): Element {
  const property = { animations: element.animations, propertyPath };
  if (!areUnseen(property, element)) return element;
  return {
    ...keepShownValue(element, property, ZERO_TIME),
    animations: withPropertyChannels(property, {}),
  };
}
