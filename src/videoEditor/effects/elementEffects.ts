import { type ElementEffect, isVisualElement, type TimelineElement } from '../model/elements';

/** The effects in the order in which they apply. Only visual elements carry any. */
export function listEffects(element: TimelineElement): ElementEffect[] {
  return (isVisualElement(element) && element.effects) || [];
}

export function findEffect(element: TimelineElement, effectId: string): ElementEffect | undefined {
  return listEffects(element).find(effect => effect.id === effectId);
}

/** The element itself when it has no such effect. */
export function updateEffect(
  element: TimelineElement,
  effectId: string,
  update: (effect: ElementEffect) => ElementEffect,
): TimelineElement {
  if (!isVisualElement(element) || !findEffect(element, effectId)) return element;
  return {
    ...element,
    effects: listEffects(element).map(effect => (effect.id === effectId ? update(effect) : effect)),
  };
}
