import type { RestyleKind } from '../../records';
import { maxDescriptionLength } from '../portraits/options';
import {
  type ChosenTags,
  inRestyleOrder,
  neutralStyle,
  restyleVocabulary,
  type TagGroup,
  vocabularyTabs,
} from './vocabulary';

const allGroups = vocabularyTabs.flatMap(({ groups }) => groups);

/** The groups of what is going to change. */
export const restyleGroups = (kinds: readonly RestyleKind[]): TagGroup[] =>
  inRestyleOrder(kinds).flatMap(kind =>
    restyleVocabulary[kind].groups.flatMap(name => allGroups.find(group => group.name === name) ?? []),
  );

/** Chooses one option of a group: two hairstyles would contradict each other. */
export function toggleTag(chosen: ChosenTags, group: string, option: string): ChosenTags {
  const { [group]: current, ...others } = chosen;
  return current === option ? others : { ...others, [group]: option };
}

/** Picks an option for each of the groups. Choices in other groups stay. */
export function pickRandomTags(
  chosen: ChosenTags,
  groups: readonly TagGroup[],
  random: () => number = Math.random,
): ChosenTags {
  const picked = groups.map(({ name, options, onlyByHand = [] }) => {
    const fitting = options.filter(option => !onlyByHand.includes(option));
    return [name, fitting[Math.floor(random() * fitting.length)] ?? ''];
  });
  return { ...chosen, ...Object.fromEntries(picked) };
}

/** The chosen options in the order of the groups, whichever was clicked first. */
export const tagTexts = (chosen: ChosenTags, groups: readonly TagGroup[] = allGroups): string[] =>
  groups.flatMap(({ name }) => chosen[name] ?? []);

/** Adds a text to one that the user has begun. */
const appendPhrase = (text: string, phrase: string): string =>
  text.trim() ? `${text.trim().replace(/[，,。]$/, '')}，${phrase}` : phrase;

/** The studio's description with a text behind it, as far as it fits. */
export const extendDescription = (description: string, text: string): string =>
  appendPhrase(description, text).slice(0, maxDescriptionLength);

/** A phrase that stands there already isn't added again. */
export const addPhraseOnce = (text: string, phrase: string): string =>
  `，${text.replace(/\s*，\s*/g, '，').trim()}，`.includes(`，${phrase}，`)
    ? text
    : appendPhrase(text, phrase);

/** The description that style, own words and tags make together; empty without words and tags. */
export function composeDescription(style: string, extra: string, tags: readonly string[]): string {
  const words = tags.reduce(appendPhrase, extra.trim());
  return words && style !== neutralStyle ? `${style}风格，${words}` : words;
}

/** The chosen options as a sentence about what changes; empty without any. */
export function describeRestyle(kinds: readonly RestyleKind[], chosen: ChosenTags): string {
  const phrases = inRestyleOrder(kinds).flatMap(kind =>
    restyleVocabulary[kind].phrases(chosen).filter(Boolean),
  );
  return phrases.length > 0 ? `${phrases.join('，')}。` : '';
}
