import type { MediaTime } from './time';

/** The shape of the curve from one key to the next. "step" holds the value until the next key. */
export type Interpolation = 'step' | 'linear' | 'bezier';

/** A bezier control point, relative to its key. */
export interface KeyframeHandle {
  dt: MediaTime;
  dv: number;
}

export interface Keyframe {
  /** A keyframe has the same id in all component channels of its property. */
  id: string;
  /** Counted from the element's start. */
  time: MediaTime;
  value: number;
  segmentToNext: Interpolation;
  leftHandle?: KeyframeHandle;
  rightHandle?: KeyframeHandle;
  /** Carried along for the curve editor; sampling never reads it. */
  tangentMode?: string;
}

export interface DiscreteKeyframe {
  id: string;
  time: MediaTime;
  value: string | boolean;
}

export type Extrapolation = 'hold' | 'linear';

export interface ScalarChannel {
  keys: Keyframe[];
  extrapolation?: { before?: Extrapolation; after?: Extrapolation };
}

export interface DiscreteChannel {
  keys: DiscreteKeyframe[];
}

export type AnimationChannel = ScalarChannel | DiscreteChannel;

/** One channel, or for a colour one for each of "r", "g", "b" and "a". */
export type PropertyData = AnimationChannel | { [componentKey: string]: AnimationChannel };

/** By property path: the key of an element's param, or an `effectParamPath`. */
export type ElementAnimations = Record<string, PropertyData>;

export interface KeyframeRef {
  trackId: string;
  elementId: string;
  propertyPath: string;
  keyframeId: string;
}

/** A handle given as null is removed. */
export interface KeyframeCurvePatch {
  leftHandle?: KeyframeHandle | null;
  rightHandle?: KeyframeHandle | null;
  segmentToNext?: Interpolation;
  tangentMode?: string;
}
