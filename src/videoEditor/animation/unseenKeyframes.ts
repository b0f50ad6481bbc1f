import type { TimelineElement } from '../model/elements';
import { ZERO_TIME } from '../model/time';
import { type PropertyAddress, withPropertyChannels } from './channels';
import { distinctKeys } from './readKeyframes';
import { keepShownValue } from './splitAnimations';

/** A trim keeps the keyframes that it cuts off, since they may come back. */
function areUnseen(property: PropertyAddress, { duration }: TimelineElement): boolean {
  const keys = distinctKeys(property);
  return keys.length > 0 && (keys.every(({ time }) => time < 0) || keys.every(({ time }) => time > duration));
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
