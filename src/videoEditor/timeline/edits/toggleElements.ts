import { isAudibleElement, isHideableElement } from '../../model/elements';
import { isElementMuted } from '../../model/sound';
import type { ElementWithTrack } from '../../model/tracks';
import type { ElementUpdate } from './updateElements';

/** Hides all that can be hidden, or shows them when all are hidden already. */
export function visibilityToggleUpdates(targets: readonly ElementWithTrack[]): ElementUpdate[] {
  const hideable = targets.filter(({ element }) => isHideableElement(element));
  const hidden = hideable.some(({ element }) => isHideableElement(element) && !element.hidden);
  return hideable.map(({ trackId, elementId }) => ({ trackId, elementId, patch: { hidden } }));
}

/** Mutes all that have sound, or lets them sound when all are muted already. */
export function muteToggleUpdates(targets: readonly ElementWithTrack[]): ElementUpdate[] {
  const audible = targets.filter(({ element }) => isAudibleElement(element));
  const muted = audible.some(target => !isElementMuted(target.element));
  return audible.map(({ trackId, elementId }) => ({ trackId, elementId, patch: { params: { muted } } }));
}
