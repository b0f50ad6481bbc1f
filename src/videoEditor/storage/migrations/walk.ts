import { isRecord } from '@/common/isRecord';
import type { Plain } from './records';

export type Rewrite = (record: Plain) => Plain;

// Whatever hasn't the expected shape is left as it is.

export const inRecord =
  (field: string, rewrite: Rewrite): Rewrite =>
  owner => {
    const value = owner[field];
    return isRecord(value) ? { ...owner, [field]: rewrite(value) } : owner;
  };

export const inList =
  (field: string, rewrite: Rewrite): Rewrite =>
  owner => {
    const list = owner[field];
    if (!Array.isArray(list)) return owner;
    return { ...owner, [field]: list.map(item => (isRecord(item) ? rewrite(item) : item)) };
  };

export const inSequence =
  (...rewrites: Rewrite[]): Rewrite =>
  record =>
    rewrites.reduce((current, rewrite) => rewrite(current), record);

/** The tracks of every scene, whether they are one list or grouped. */
export function inTracks(rewrite: Rewrite): Rewrite {
  const inGroups = inSequence(
    inRecord('main', rewrite),
    inList('overlay', rewrite),
    inList('audio', rewrite),
  );
  return inList('scenes', inSequence(inList('tracks', rewrite), inRecord('tracks', inGroups)));
}

export const inElements = (rewrite: Rewrite) => inTracks(inList('elements', rewrite));
export const inMasks = (rewrite: Rewrite) => inElements(inList('masks', rewrite));
export const inAnimations = (rewrite: Rewrite) => inElements(inRecord('animations', rewrite));
