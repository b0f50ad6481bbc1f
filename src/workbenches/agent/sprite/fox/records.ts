/** How awake the agent's runtime is, as the fox shows it. */
export type FoxMood = 'asleep' | 'waking' | 'ready';

export interface FoxState {
  mood: FoxMood;
  /** Only the fox's left half looks out from the right edge. */
  docked: boolean;
  /** Nothing moves: each pose is there at once. */
  reduce: boolean;
}

/** The groups of the drawing that move. */
export const foxParts = [
  'shadow',
  'rig',
  'squash',
  'breath',
  'tail',
  'armL',
  'armR',
  'earL',
  'earR',
  'face',
  'gaze',
  'eyeL',
  'eyeR',
  'happy',
  'mouthSmile',
  'mouthO',
  'zz',
] as const;

export type FoxPart = (typeof foxParts)[number];

type Several<Value> = Value | readonly Value[];

/** Where a part goes; a list is played value by value. Lengths are in hundredths of the drawing, angles in degrees. */
export interface FoxTarget {
  x?: Several<number>;
  y?: Several<number>;
  rotate?: Several<number>;
  scale?: Several<number>;
  opacity?: Several<number>;
  transform?: Several<string>;
}

export type Ease = 'easeIn' | 'easeOut' | 'easeInOut' | 'linear';

export interface FoxTiming {
  /** In seconds. */
  duration: number;
  /** When each value of a list is reached, from 0 to 1; evenly spread by default. */
  times?: readonly number[];
  /** For all segments, or one for each. Any other text is a timing function of the browser. */
  ease?: Several<Ease | (string & {})>;
  /** The movement goes on until it is stopped. */
  isEndless?: boolean;
}

export interface FoxMotion {
  stop(): void;
  /** Resolves when it has ended, was stopped or was replaced. */
  finished: Promise<unknown>;
}

/** The world around the fox. Tests give it a clock, timers and chance of their own. */
export interface FoxEnvironment {
  parts: Record<FoxPart, Element>;
  animate(part: Element, target: FoxTarget, timing: FoxTiming): FoxMotion;
  /** In ms. */
  now(): number;
  random(): number;
  /** Answers how to cancel. */
  schedule(deed: () => void, ms: number): () => void;
}
