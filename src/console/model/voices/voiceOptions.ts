/*
 * Searches and groups voice options and derives a background and a letter for a voice, all in pure
 * functions that share no state.
 */
import { groupBy } from '@/common/groupBy';
import { containsQuery } from '@/common/texts';
import type { LabelledValue } from '../records';

export interface VoiceOption extends LabelledValue {
  group?: string;
  hint?: string;
  desc?: string;
  /** The address of a picture. */
  avatar?: string;
}

export const otherGroup = '其他';

export const GENDER_LABELS = { male: '男', female: '女', neutral: '中性' } as const;

export function filterVoiceOptions(options: readonly VoiceOption[], query: string): VoiceOption[] {
  return options.filter(({ label, value, hint, desc, group }) =>
    containsQuery([label, value, hint, desc, group], query),
  );
}

/** The groups that `order` names come first. */
export function groupVoiceOptions(options: readonly VoiceOption[], order: readonly string[]) {
  const groups = groupBy(options, option => option.group || otherGroup);
  // The Set keeps the first place of each label, so the named groups lead and the others follow in
  // the map's order. A named group without options yields an empty array, which flatMap removes.
  return [...new Set([...order, ...groups.keys()])].flatMap(label => {
    const own = groups.get(label);
    return own ? { label, options: own } : [];
  });
}

/** Each voice keeps a colour of its own. */
export function avatarBackground(voiceId: string): string {
  // The remainder at each step keeps the hue a whole number from 0 to 359: "ab" gives 97, then 31
  // * 97 + 98 = 3105, which leaves 225.
  const hue = voiceId.split('').reduce((sum, unit) => (31 * sum + unit.charCodeAt(0)) % 360, 0);
  return `linear-gradient(135deg, hsl(${hue} 62% 62%), hsl(${(hue + 40) % 360} 62% 48%))`;
}

/**
 * Spreading splits by code point, so a character made of two UTF-16 units stays whole.
 */
export const avatarLetter = (label: string): string => [...label][0] ?? '音';
