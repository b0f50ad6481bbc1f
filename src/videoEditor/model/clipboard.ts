import type { ElementDraft, ElementRef } from './elements';
import type { Interpolation, KeyframeCurvePatch } from './keyframes';
import type { ParamValue } from './params';
import type { MediaTime } from './time';
import type { TrackState, TrackTransition, TrackType } from './tracks';

export interface ElementClipboardItem {
  trackId: string;
  trackType: TrackType;
  /** A track goes with its last element. */
  trackState?: TrackState;
  elementId?: string;
  /** Those on both its ends. */
  transitions?: TrackTransition[];
  element: ElementDraft;
}

export interface KeyframeClipboardItem {
  propertyPath: string;
  /** Counted from the earliest of the copied keyframes. */
  timeOffset: MediaTime;
  value: ParamValue;
  interpolation: Interpolation;
  curvePatches: { componentKey: string; patch: KeyframeCurvePatch }[];
}

export type ClipboardEntry =
  | { type: 'elements'; items: ElementClipboardItem[] }
  | { type: 'keyframes'; sourceElement: ElementRef; items: KeyframeClipboardItem[] };
