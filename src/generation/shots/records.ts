import type { MovementChoices, SingleChoiceGroup } from './movementOptions';
import type { MovementCategory } from './movementPresets';

/** The camera's movement in a shot. The preset decides choices that are absent. */
export interface ShotMovementFields {
  movementPresetId?: string;
  movementPrimary?: string;
  movementSecondary?: string;
  movementPerspective?: string;
  movementFraming?: string;
  movementFocus?: string;
  movementRig?: string;
  movementSpeed?: string;
  movementMood?: string;
  movementOptics?: string[];
  /** Summary and prompt text as they were at the last change. */
  movementSummary?: string;
  movementPrompt?: string;
  /** The movement's text in the shot. Without any choice it serves as summary and prompt text too. */
  movement?: string;
}

/** Where a shot keeps the choice of each group. */
export const shotFieldOf = {
  primary: 'movementPrimary',
  secondary: 'movementSecondary',
  perspective: 'movementPerspective',
  framing: 'movementFraming',
  focus: 'movementFocus',
  rig: 'movementRig',
  speed: 'movementSpeed',
  mood: 'movementMood',
} as const satisfies Record<SingleChoiceGroup, keyof ShotMovementFields>;

/** The state of the movement editors. */
export interface MovementSelection extends MovementChoices {
  categoryId: MovementCategory['id'];
  presetId: string;
}

/** The texts of a shot that may mention assets. */
export type ShotTextField = 'foreground' | 'background' | 'requirement';

export interface StoryboardShot extends ShotMovementFields {
  id: string;
  title: string;
  /** The focal length. */
  camera: string;
  aperture: string;
  foreground: string;
  background: string;
  requirement: string;
  /** Seconds, or the empty text. */
  duration: string;
  /** The texts with their mentions written out, as the run has sent them. */
  foregroundResolved?: string;
  backgroundResolved?: string;
  requirementResolved?: string;
  /** The connected texts and the looks of the whole video, since each shot is ordered by its own words. */
  looks?: string;
}

/** An asset that the texts of a shot may mention. */
export interface MentionableAsset {
  id: string;
  name: string;
  /** Anything but "text" and "video" counts as an image. */
  type: string;
  url?: string;
  prompt?: string;
}
