import type { FoxMood, FoxTiming } from './records';

export const timings = {
  soft: { duration: 0.35, ease: 'easeOut' },
  snappy: { duration: 0.16, ease: 'easeOut' },
  bouncy: { duration: 0.42, ease: 'cubic-bezier(0.34, 1.56, 0.64, 1)' },
  look: { duration: 0.24, ease: 'easeOut' },
  gaze: { duration: 0.12, ease: 'linear' },
} satisfies Record<string, FoxTiming>;

interface MoodPose {
  /** How far the eyes are open. */
  eyes: number;
  earL: number;
  earR: number;
  tail: number;
  tilt: number;
}

export const moodPoses: Record<FoxMood, MoodPose> = {
  asleep: { eyes: 0.1, earL: -16, earR: 16, tail: 12, tilt: 2 },
  waking: { eyes: 0.55, earL: -6, earR: 6, tail: 4, tilt: 0 },
  ready: { eyes: 1, earL: 0, earR: 0, tail: 0, tilt: 0 },
};

/** The unit of the drawing, whose side has a hundred of them, in pixels. */
export const unitPx = 0.88;

/** An eye that is open so far, of a size, and shifted sideways. */
export const eyePose = (openness: number, size = 1, shift = 0): string =>
  `translate(${shift * unitPx}px, 0px) scale(${size}, ${size * openness})`;

interface BreathPose {
  x?: number;
  y?: number;
  wide?: number;
  high?: number;
  tilt?: number;
}

export const breathPose = ({ x = 0, y = 0, wide = 1, high = 1, tilt = 0 }: BreathPose = {}): string =>
  `translate(${x * unitPx}px, ${y * unitPx}px) rotate(${tilt}deg) scale(${wide}, ${high})`;
