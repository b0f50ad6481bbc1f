import { keyframeRefKey } from '../../../animation/readKeyframes';
import type { SelectionManager } from '../../../core/managers/SelectionManager';
import type { KeyframeRef } from '../../../model/keyframes';

type Keyframes = readonly KeyframeRef[];

/** Answers a test for whether a keyframe is one of these. */
export function isAmong(keyframes: Keyframes): (keyframe: KeyframeRef) => boolean {
  const keys = new Set(keyframes.map(keyframeRefKey));
  return keyframe => keys.has(keyframeRefKey(keyframe));
}

export function setKeyframeSelection(
  selection: SelectionManager,
  given: Keyframes,
  anchor?: KeyframeRef,
): void {
  const keyframes = [...new Map(given.map(ref => [keyframeRefKey(ref), ref])).values()];
  const anchorKeyframe = keyframes.length > 0 ? (anchor ?? keyframes.at(-1)) : null;
  selection.setSelectedKeyframes({ keyframes, anchorKeyframe });
}

export function toggleKeyframeSelection(
  selection: SelectionManager,
  { keyframes, isMultiKey }: { keyframes: Keyframes; isMultiKey: boolean },
): void {
  const kept = isMultiKey ? selection.getSelectedKeyframes() : [];
  const isGiven = isAmong(keyframes);
  const next = keyframes.every(isAmong(kept)) ? kept.filter(ref => !isGiven(ref)) : [...kept, ...keyframes];
  setKeyframeSelection(selection, next, keyframes[0]);
}

/** Selects from the anchor, which stays, to the targets. */
export function selectKeyframeRange(
  selection: SelectionManager,
  {
    orderedKeyframes,
    targetKeyframes,
    isAdditive,
  }: { orderedKeyframes: Keyframes; targetKeyframes: Keyframes; isAdditive: boolean },
): void {
  const selected = selection.getSelectedKeyframes();
  const anchor = selection.getKeyframeSelectionAnchor() ?? selected.at(-1) ?? targetKeyframes[0];
  if (!anchor || !orderedKeyframes.some(isAmong(targetKeyframes))) return;
  const kept = isAdditive ? selected : [];
  if (orderedKeyframes.some(isAmong([anchor]))) {
    const isEnd = isAmong([anchor, ...targetKeyframes]);
    const range = orderedKeyframes.slice(
      orderedKeyframes.findIndex(isEnd),
      orderedKeyframes.findLastIndex(isEnd) + 1,
    );
    setKeyframeSelection(selection, [...kept, ...range], anchor);
  } else {
    setKeyframeSelection(selection, [...kept, ...targetKeyframes], targetKeyframes[0]);
  }
}
