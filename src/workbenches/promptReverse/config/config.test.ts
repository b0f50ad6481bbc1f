/*
 * Tests how delivered configuration and user options are checked before a run uses them. Two
 * policies stand side by side: a rule library is taken whole or not at all, while prompt texts and
 * tuning numbers are taken piece by piece over the built-in values. The option tests cover what
 * each medium accepts and how remembered options fill a request.
 */
import { stubSettingsStore } from '@tests/builders/settingsStore';
import { expect, it } from 'vitest';
import { promptReversePrompts } from '@/platform/features/promptReverse/prompts';
import { promptReverseRuleLibrary } from '@/platform/features/promptReverse/ruleLibrary';
import { promptReverseTuning } from '@/platform/features/promptReverse/tuning';
import { rememberReverseOptions, validateReverseOptions, validateReverseRequest } from './options';
import { parseRuleLibrary, selectLibraryRules } from './ruleLibrary';
import { parsePromptReversePrompts } from './templates';
import { parseTuning } from './tuning';

// Has to come before the tests, since the last one writes options and reads them back through the
// settings.
stubSettingsStore();

/**
 * A whole, enabled entry for pictures; each case overrides just the fields it is about.
 */
const entry = (fields: object) => ({
  key: 'a',
  title: '',
  category: '',
  media_types: ['image'],
  scene_modes: ['general'],
  target_models: ['banana'],
  priority: 1,
  enabled: true,
  rules: ['规则'],
  ...fields,
});
/**
 * The cast lets the cases pass entries that the library's type would forbid.
 */
const library = (...entries: unknown[]) => ({ schema_version: 1, library_version: '2', entries }) as never;

// Keys are compared as text, so the number 1 and the string '1' count as the same key. `toBe`
// checks that the built-in object itself comes back.
it.each([
  ['another schema', { ...(library(entry({})) as object), schema_version: 2 }],
  ['no entry', library()],
  ['an entry without a field', library({ ...entry({}), category: undefined, rules: [] })],
  ['one key twice', library(entry({ key: 1 }), entry({ key: '1' }))],
])('a rule library with %s is replaced whole', (_, given) =>
  expect(parseRuleLibrary(given)).toBe(promptReverseRuleLibrary),
);

it('picks the rules of a scene and target in their order', () => {
  // Priorities are cut to whole numbers, so 2.1 and 2.9 both rank as 2 and the key decides: z (1),
  // then b, then c. 'off' is left out because the string 'true' isn't true, and 'film' because of
  // its target.
  const given = library(
    entry({ key: 'c', priority: 2.1 }),
    entry({ key: 'b', priority: 2.9, template: null }),
    entry({ key: 'off', enabled: 'true' }),
    entry({ key: 'film', target_models: ['seedance-2.0'] }),
    entry({ key: 'z', priority: 1 }),
  );
  expect(parseRuleLibrary(given)).toBe(given);
  expect(selectLibraryRules(given, { sceneMode: 'general', targetModel: 'banana' })).toEqual([
    { key: 'z', title: '', rules: ['规则'] },
    { key: 'b', title: '', rules: ['规则'], template: null },
    { key: 'c', title: '', rules: ['规则'] },
  ]);
});

it('takes of delivered texts and numbers what is usable', () => {
  const prompts = parsePromptReversePrompts({
    adapterSystem: '新的',
    imageUser: { commerce: '商品' },
    hardRequirements: ['一', 2],
  });
  // One number among the hard requirements discards that whole list, whereas `imageUser` is merged
  // key by key.
  expect(prompts).toEqual({
    ...promptReversePrompts,
    adapterSystem: '新的',
    imageUser: { ...promptReversePrompts.imageUser, commerce: '商品' },
  });
  // Three outcomes in one input: 1e9 is cut to the upper limit of 64, the string '8' and the null
  // give way to the built-in values, and 60 000 is taken as it is.
  const tuning = parseTuning({ frames: { max: 1e9, min: '8' }, timeoutMs: { aux: 60_000 }, sceneCut: null });
  expect(tuning).toEqual({
    ...promptReverseTuning,
    timeoutMs: { ...promptReverseTuning.timeoutMs, aux: 60_000 },
    frames: { ...promptReverseTuning.frames, max: 64 },
  });
});

it('takes options only as the medium knows them', () => {
  const image = { sceneMode: 'general', targetModel: 'banana', subtitlesEnabled: true, analysisModel: ' ' };
  // Subtitles are forced off for a picture, and a model name of nothing but spaces is left out.
  expect(validateReverseOptions('image', image)).toEqual({
    sceneMode: 'general',
    targetModel: 'banana',
    subtitlesEnabled: false,
  });
  // The switch has to be a boolean even for pictures, where its value is then ignored.
  expect(validateReverseOptions('image', { ...image, subtitlesEnabled: undefined })).toBeUndefined();
  expect(validateReverseOptions('video', image)).toBeUndefined();
  const film = { ...image, targetModel: 'seedance-2.0', bgmEnabled: false, analysisModel: ' m ' };
  // A false `bgmEnabled` is left out of the result, and the model name is trimmed.
  expect(validateReverseOptions('video', film)).toEqual({
    sceneMode: 'general',
    targetModel: 'seedance-2.0',
    subtitlesEnabled: true,
    analysisModel: 'm',
  });
});

it('gives a request without options the last ones, and never mixes them into whole ones', () => {
  const remembered = {
    sceneMode: 'commerce',
    targetModel: 'seedance-2.0',
    subtitlesEnabled: false,
    bgmEnabled: true,
  } as const;
  rememberReverseOptions('video', remembered);
  const request = { nodeId: 'n', mediaKind: 'video' };
  expect(validateReverseRequest({ ...request, options: {} })?.options).toEqual(remembered);
  // These options are valid without `bgmEnabled`, so the remembered true must not slip in.
  const { bgmEnabled: _, ...whole } = remembered;
  expect(validateReverseRequest({ ...request, options: whole })?.options).toEqual(whole);
  // The unknown scene mode overrides the remembered one in the merge, so the second check fails as
  // well.
  expect(validateReverseRequest({ ...request, options: { sceneMode: '别的' } })).toBeUndefined();
  expect(validateReverseRequest({ ...request, nodeId: '' })).toBeUndefined();
});
