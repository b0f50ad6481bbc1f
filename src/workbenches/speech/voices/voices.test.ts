/*
 * Checks the pure rules behind the voice pages: the noise gate, the names made for services, and
 * the filters of the library and the picker. Small builders make tones and voices with just the
 * fields a case needs, so that each expectation can be worked out by hand.
 */
import { expect, test } from 'vitest';
import type { LibraryVoice } from '@/console/model/voices/records';
import { cloneName, isCloneVoice, proposePrefix } from './clone/cosyClone';
import { preferredNameOf } from './clone/sampleRules';
import { emptyVoiceFilter, facetValues, matchesFilter } from './library/voiceFilter';
import {
  emptyPickerFilter,
  FAVOURITES_TAG,
  filterVoiceCatalog,
  type PickerVoice,
} from './picker/pickerVoices';
import { gateNoise } from './sample/cleanSample';

/**
 * A low rate keeps the arrays small: a gate frame of 20 ms is 20 samples.
 */
const rate = 1000;
/**
 * The sign flips at each sample, so the loudness of a frame equals the given amplitude.
 */
const tone = (seconds: number, loudness: number) =>
  Array.from({ length: seconds * rate }, (_, at) => (at % 2 ? loudness : -loudness));
const loudest = (samples: Float32Array) => Math.max(...samples);

test('the gate silences the noise between words, and leaves a voice that never pauses', () => {
  // Of 150 frames, 100 lie at 0.01 and 50 at 0.5, so the floor is 0.01 and the gate is used.
  const spoken = new Float32Array([...tone(1, 0.01), ...tone(1, 0.5), ...tone(1, 0.01)]);
  const gated = gateNoise(spoken, rate);
  // The last fifth begins 40 frames after the voice. By then the gain is below 0.002, which leaves
  // less than 0.00002 of the noise.
  expect(loudest(gated.slice(-rate / 5))).toBeLessThan(0.0001);
  expect(loudest(gated.slice(1.2 * rate, 1.8 * rate))).toBeCloseTo(0.5);

  // 0.5 is under four times 0.3, so the samples come back unchanged.
  const flowing = new Float32Array([...tone(1, 0.3), ...tone(1, 0.5)]);
  expect(gateNoise(flowing, rate)).toEqual(flowing);
  // The floor is 0 here: there is no noise to measure against.
  const withSilence = new Float32Array([...tone(1, 0), ...tone(1, 0.5)]);
  expect(gateNoise(withSilence, rate)).toEqual(withSilence);
});

test('services get names that they take', () => {
  expect(preferredNameOf('MyRecordVoice.wav', 1_700_000_001_234)).toBe('myrecordvoi_1234');
  expect(preferredNameOf('我的声音.mp3', 1_700_000_001_234)).toBe('voice_1234');
  expect(proposePrefix('My Voice (1).wav')).toBe('my_voice__');
  // Only the form is checked, since the digits may vary.
  expect(proposePrefix('_voice.wav')).toMatch(/^voice\d{1,3}$/);
  expect(isCloneVoice('cosyvoice-v3-plus-li-1', 'cosyvoice-v3-flash')).toBe(false);
  expect(cloneName('cosyvoice-v3-plus-my_voice-0dac92')).toBe('my_voice');
});

const voice = (id: string, fields: Partial<LibraryVoice> = {}): LibraryVoice => ({
  id,
  name: id,
  provider: 'seed-audio',
  trait: '',
  gender: 'female',
  age: '',
  scenes: [],
  languages: [],
  accents: [],
  ...fields,
});

test('facets come by number, then by name; a voice passes with one value of each', () => {
  const voices = [
    voice('a', { scenes: ['旁白', '广告'] }),
    voice('b', { scenes: ['广告', '朗读'], age: '青年' }),
  ];
  // '广告' occurs twice and leads; the other two occur once each and are ordered by name.
  expect(facetValues(voices, 'scenes')).toEqual(['广告', '朗读', '旁白']);
  // The blank age of 'a' doesn't become a facet value.
  expect(facetValues(voices, 'ages')).toEqual(['青年']);
  const passing = (filter: object) =>
    voices.filter(one => matchesFilter(one, { ...emptyVoiceFilter, ...filter })).map(({ id }) => id);
  // Values of one facet are alternatives, whereas the next case needs a match in both facets.
  expect(passing({ scenes: ['旁白', '朗读'] })).toEqual(['a', 'b']);
  expect(passing({ scenes: ['广告'], ages: ['青年'] })).toEqual(['b']);
  expect(passing({ search: 'A' })).toEqual(['a']);
});

test('the picker wants every tag, and with the heart a favourite too', () => {
  const preset = (id: string, ...tags: string[]): PickerVoice => ({
    id,
    name: id,
    gender: 'male',
    language: ['zh'],
    tags,
  });
  const voices = [preset('a', '男', '温柔'), preset('b', '男'), preset('c', '温柔')];
  const found = (...tags: string[]) =>
    filterVoiceCatalog(voices, { ...emptyPickerFilter, tags }, new Set(['b', 'c'])).map(({ id }) => id);
  expect(found('男', '温柔')).toEqual(['a']);
  // No preset carries the heart among its tags, so matching it like an ordinary tag would find
  // nothing.
  expect(found(FAVOURITES_TAG)).toEqual(['b', 'c']);
  expect(found(FAVOURITES_TAG, '温柔')).toEqual(['c']);
});
