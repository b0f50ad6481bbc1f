/*
 * Decides whether a delivered rule library can be used and picks from it the rules for one scene
 * mode and target model. entriesFor filters and orders for both selectLibraryRules and
 * ruleIdentity, so for the same library and scope the stored keys name the same rules in the same
 * order as the request. hardRequirementsFor stands apart and builds its list from prompt texts and
 * two switches.
 */
import { isRecord } from '@/common/isRecord';
import type { PromptReversePrompts } from '@/platform/features/promptReverse/prompts';
import {
  type PromptReverseSceneMode,
  type PromptRuleLibrary,
  promptReverseRuleLibrary,
  promptReverseVideoTarget,
} from '@/platform/features/promptReverse/ruleLibrary';
import type { ReverseMediaKind } from '../records';

/**
 * Checked for presence only, apart from `rules`, so the code below can't rely on the types of the
 * others.
 */
const entryFields = [
  'key',
  'title',
  'category',
  'media_types',
  'scene_modes',
  'target_models',
  'priority',
  'enabled',
  'rules',
];

function isLibrary(value: unknown): value is PromptRuleLibrary {
  if (!isRecord(value) || value.schema_version !== 1) return false;
  const { library_version: version, entries } = value;
  if (typeof version !== 'string' || version === '' || !Array.isArray(entries) || entries.length === 0) {
    return false;
  }
  const areWhole = entries.every(
    entry =>
      isRecord(entry) &&
      entryFields.every(field => Object.hasOwn(entry, field)) &&
      Array.isArray(entry.rules) &&
      entry.rules.length > 0,
  );
  // Keys are compared as text, as in the sort below. Unique keys leave no ties there, which makes
  // the order definite.
  return areWhole && new Set(entries.map(({ key }) => String(key))).size === entries.length;
}

/** Reads the delivered library. Any fault in it leads to the built-in one. */
export const parseRuleLibrary = (value: unknown): PromptRuleLibrary =>
  isLibrary(value) ? value : promptReverseRuleLibrary;

/**
 * Any name other than the film target counts as a picture target, unknown ones included.
 */
export const mediaKindOfTarget = (targetModel: string): ReverseMediaKind =>
  targetModel === promptReverseVideoTarget ? 'video' : 'image';

export interface RuleScope {
  sceneMode: PromptReverseSceneMode;
  targetModel: string;
}

/** Whether a list has a name. A delivered list can be of any type. */
const names = (list: unknown, name: string) => Array.isArray(list) && list.includes(name);

/**
 * The filter makes a new array, so sorting leaves the library's own order alone.
 */
function entriesFor({ entries }: PromptRuleLibrary, { sceneMode, targetModel }: RuleScope) {
  const mediaType = mediaKindOfTarget(targetModel);
  // '3.7' ranks as 3, and a priority that isn't a number as 0. Lower ranks come first.
  const rankOf = (priority: unknown) => Math.trunc(Number(priority)) || 0;
  return entries
    .filter(
      entry =>
        entry.enabled === true &&
        names(entry.media_types, mediaType) &&
        names(entry.scene_modes, sceneMode) &&
        names(entry.target_models, targetModel),
    )
    .sort(
      (one, other) =>
        rankOf(one.priority) - rankOf(other.priority) || (String(one.key) < String(other.key) ? -1 : 1),
    );
}

/**
 * Copied whenever the entry has the field, even if it is null; an absent field stays absent in the
 * request.
 */
const optionalFields = ['template', 'output_contract', 'examples'] as const;

/** The rules for a target model and scene mode, as a request carries them. */
export const selectLibraryRules = (library: PromptRuleLibrary, scope: RuleScope) =>
  entriesFor(library, scope).map(entry => ({
    key: entry.key,
    title: entry.title,
    rules: entry.rules,
    ...Object.fromEntries(
      optionalFields.flatMap(field => (Object.hasOwn(entry, field) ? [[field, entry[field]]] : [])),
    ),
  }));

/** The rules that a prompt was written by, as its result stores them. */
export const ruleIdentity = (library: PromptRuleLibrary, scope: RuleScope) => ({
  ruleKey: entriesFor(library, scope)
    .map(({ key }) => key)
    .join('+'),
  ruleVersion: library.library_version,
});

/**
 * Music gets a rule only when it is off, subtitles get one either way. With both off, the
 * delivered requirements are followed by `bgmOffRule` and then `subtitleOffRule`.
 */
export const hardRequirementsFor = (
  prompts: PromptReversePrompts,
  { bgmEnabled, subtitlesEnabled }: { bgmEnabled: boolean; subtitlesEnabled: boolean },
): string[] => [
  ...prompts.hardRequirements,
  ...(bgmEnabled ? [] : [prompts.bgmOffRule]),
  subtitlesEnabled ? prompts.subtitleOnRule : prompts.subtitleOffRule,
];
