import type { ElementRef } from './elements';
import type { KeyframeRef } from './keyframes';

export interface MaskPointSelection extends ElementRef {
  maskId: string;
  pointIds: string[];
}

export interface TransitionRef {
  trackId: string;
  transitionId: string;
}

export interface SelectionSnapshot {
  selectedElements: ElementRef[];
  selectedKeyframes: KeyframeRef[];
  /** The keyframe from which a range selection extends. */
  keyframeSelectionAnchor: KeyframeRef | null;
  /** Null when no point is selected, and never an empty list. */
  selectedMaskPoints: MaskPointSelection | null;
  selectedTransition: TransitionRef | null;
}

/** Each field that is there, null included, replaces that part of the selection. */
export type SelectionPatch = Partial<SelectionSnapshot>;

export type SelectionKind = 'mask-points' | 'keyframes' | 'transition' | 'elements';

/** A selection of these elements, and nothing else. */
export function selectOnly(elements: readonly ElementRef[]): SelectionSnapshot {
  return {
    // Callers pass richer records as references, too.
    selectedElements: elements.map(({ trackId, elementId }) => ({ trackId, elementId })),
    selectedKeyframes: [],
    keyframeSelectionAnchor: null,
    selectedMaskPoints: null,
    selectedTransition: null,
  };
}
