import { clamp } from '@/common/numbers';

/** Where the cards of a deck lie, at rest and under the hand. */

/** The current card, the next one, the previous one. */
export type Role = 0 | 1 | 2;

/** To the left, which brings the next card, or to the right. */
export type Side = -1 | 1;

export interface DeckCardPose {
  x: number;
  y: number;
  /** Scale, rotation in degrees, stacking order. */
  s: number;
  r: number;
  z: number;
}

export interface Jump {
  target: number;
  side: Side;
}

export const restPoses: Record<Role, DeckCardPose> = {
  0: { x: 0, y: 0, s: 1, r: 0, z: 3 },
  1: { x: 17, y: 3, s: 0.92, r: 5, z: 2 },
  2: { x: -17, y: 3, s: 0.92, r: -5, z: 1 },
};

const fly = { distance: 168, scale: 0.88, rotation: 12 };

export const flownPose = (side: Side): DeckCardPose => ({
  x: side * fly.distance,
  y: 1,
  s: fly.scale,
  r: side * fly.rotation,
  z: 3,
});

export const wrapIndex = (index: number, count: number) => ((index % count) + count) % count;

/** Which card comes to the front, from where, and which stays behind. Of two cards the same one is both. */
export function flipRoles(side: Side, count: number): { incoming: Role; other: Role; slot: Role } {
  const slot = side < 0 ? 1 : 2;
  return count < 3 ? { incoming: 1, other: 1, slot } : { incoming: slot, other: slot === 1 ? 2 : 1, slot };
}

/** The shorter way round. */
export function jumpTo(target: number, current: number, count: number): Jump {
  return { target, side: wrapIndex(target - current, count) <= count / 2 ? -1 : 1 };
}

/** The cards that are drawn. The card that is jumped to lies in the place of the neighbour on its side. */
export function drawnCards(current: number, count: number, jump?: Jump): { role: Role; index: number }[] {
  const incoming = jump && flipRoles(jump.side, count).incoming;
  const natural = [current, current + 1, current - 1];
  return ([0, 1, 2] as const).slice(0, count).map(role => ({
    role,
    index: wrapIndex(jump && role === incoming ? jump.target : (natural[role] as number), count),
  }));
}

/** The front card and the incoming one, when the hand has gone this far along its side. */
export function swipePoses(side: Side, distance: number, slot: Role) {
  const progress = clamp(distance / 150, 0, 1);
  const nearer = 1 - 0.55 * progress;
  const eased = 0.55 * progress ** 2 * (3 - 2 * progress);
  const from = restPoses[slot];
  // The front card follows the hand at first, and never goes further than a full flip would take it.
  const followed = fly.distance * Math.tanh(distance / fly.distance);
  return {
    front: {
      x: side * followed,
      y: 6 * eased,
      s: 1 - (1 - fly.scale) * eased,
      r: side * fly.rotation * eased,
      z: 3,
    },
    incoming: {
      x: from.x * nearer,
      y: from.y * nearer,
      s: from.s + (1 - from.s) * eased,
      r: from.r * (1 - eased),
      z: progress > 0 ? 4 : from.z,
    },
  } satisfies Record<string, DeckCardPose>;
}

/** Far enough, or a flick. */
export const commitsSwipe = (distance: number, elapsedMs: number) =>
  distance > 90 || (distance > 60 && elapsedMs <= 160);

export const poseTransform = ({ x, y, s, r }: DeckCardPose) =>
  `translate(${x}px, ${y}px) rotate(${r}deg) scale(${s})`;
