/*
 * Reads the loosely typed catalogue into one typed list per provider. Each getter takes its
 * provider's entries from `voicesOf`; if there are none, the `?.` chain skips the mapping and `??`
 * brings in the built-in voices. The two sources are never mixed: a single catalogue entry
 * replaces a provider's whole built-in list. Fields of unknown type pass through the text helpers
 * on the way, so that pickers get strings, lists or `undefined`.
 */
import { textOrEmpty } from '@/common/texts';
import { type CosyVoiceVoice, cosyVoicePlusVoices, cosyVoiceVoices } from '@/models/speech/cosyVoices';
import { type QwenVoice, qwenTtsVoices } from '@/models/speech/qwenVoices';
import { builtInMiniMaxNames, builtInSeedAudioVoices } from './builtInVoices';
import { trustedAddress } from './previews';
import type { CosyVoiceProvider, Gender, MiniMaxVoice, SeedAudioVoice, VoiceProvider } from './records';
import { getVoiceCatalog, type VoiceCatalog } from './voiceCatalog';

/** The catalogue as each provider's pickers read it. A provider that it doesn't know keeps its built-in voices. */

const givenText = (value: unknown) => textOrEmpty(value).trim() || undefined;
/**
 * A value that is no array gives an empty list, and entries without text are left out.
 */
const texts = (value: unknown) =>
  Array.isArray(value) ? value.flatMap(entry => textOrEmpty(entry) || []) : [];

/**
 * "中文、 英语、" gives 中文 and 英语: parts are trimmed, and empty ones vanish because `flatMap` flattens
 * [] to nothing.
 */
export const splitNames = (value: unknown): string[] =>
  textOrEmpty(value)
    .split('、')
    .flatMap(part => part.trim() || []);

/**
 * Knows the English and the Chinese words, so " Male" and "男" both give 'male'. Everything else, a
 * missing value included, is 'neutral'.
 */
export function normalizeGender(value: unknown): Gender {
  const word = textOrEmpty(value).trim().toLowerCase();
  if (word === 'male' || word === '男') return 'male';
  return word === 'female' || word === '女' ? 'female' : 'neutral';
}

function voicesOf(provider: VoiceProvider, catalog: VoiceCatalog) {
  const own = catalog?.filter(voice => voice.provider === provider);
  // An empty result turns into `undefined`, since `??` in the getters would keep an empty array
  // and leave the picker without voices.
  return own?.length ? own : undefined;
}

/**
 * The default is evaluated at each call, so a call without an argument reads the catalogue of that
 * moment.
 */
export function getSeedAudioVoices(catalog = getVoiceCatalog()): SeedAudioVoice[] {
  return (voicesOf('seed-audio', catalog) ?? builtInSeedAudioVoices).map(voice => ({
    id: voice.voice_id,
    name: textOrEmpty(voice.name),
    langLabel: textOrEmpty(voice.lang_label),
    langDetail: textOrEmpty(voice.lang_detail),
    scene: textOrEmpty(voice.scene),
    trait: textOrEmpty(voice.trait),
    avatar: textOrEmpty(voice.avatar_url) || textOrEmpty(voice.extra?.avatar_url),
    trialUrl: '',
    line: '2.0',
    gender: normalizeGender(voice.gender),
    age: textOrEmpty(voice.age),
    heat: typeof voice.heat === 'number' ? voice.heat : -1,
    publishedAt: givenText(voice.published_at),
  }));
}

type ListedQwenVoice = Pick<QwenVoice, 'id' | 'name' | 'tags'> & {
  description?: string;
  gender: Gender;
  language: string[];
};

export function getQwenVoices(catalog = getVoiceCatalog()): ListedQwenVoice[] {
  const listed = voicesOf('qwen', catalog)?.map(voice => ({
    id: voice.voice_id,
    name: textOrEmpty(voice.name),
    description: givenText(voice.trait),
    gender: normalizeGender(voice.gender),
    language: texts(voice.extra?.language),
    tags: splitNames(voice.scene),
  }));
  // A built-in voice has a single language or none: it is wrapped in a list to match the
  // catalogue's, with 'zh' where it is missing.
  return listed ?? qwenTtsVoices.map(voice => ({ ...voice, language: [voice.language ?? 'zh'] }));
}

export function getCosyVoiceVoices(
  provider: CosyVoiceProvider,
  catalog = getVoiceCatalog(),
): CosyVoiceVoice[] {
  // The switches count only when they are exactly `true`; 1 or "true" leave them undefined. An
  // array of tags in `extra` wins over the scene even when it is empty.
  const listed = voicesOf(provider, catalog)?.map(({ extra, ...voice }) => ({
    id: voice.voice_id,
    name: textOrEmpty(voice.name),
    nameEn: givenText(extra?.nameEn),
    trait: textOrEmpty(voice.trait),
    age: textOrEmpty(voice.age),
    gender: normalizeGender(voice.gender),
    language: texts(extra?.language),
    tags: Array.isArray(extra?.tags) ? texts(extra.tags) : splitNames(voice.scene),
    category: textOrEmpty(voice.lang_label),
    ssml: extra?.ssml === true || undefined,
    instruct: extra?.instruct === true || undefined,
    timestamp: extra?.timestamp === true || undefined,
    instructConfig: extra?.instructConfig ?? undefined,
  }));
  // Spread into a new array, so that a caller who sorts or extends the result doesn't change the
  // shared list.
  return listed ?? [...(provider === 'cosyvoice-v3-plus' ? cosyVoicePlusVoices : cosyVoiceVoices)];
}

/** A name for a voice that comes without one. */
export const miniMaxNameOf = (id: string): string => builtInMiniMaxNames[id] ?? id.replace(/[_-]+/g, ' ');

/** The voice's label in the pickers. */
export const miniMaxLabelOf = (id: string): string =>
  getMiniMaxVoices(getVoiceCatalog()).find(voice => voice.id === id)?.name ?? miniMaxNameOf(id);

export function getMiniMaxVoices(catalog: VoiceCatalog): MiniMaxVoice[] {
  // `sort` works in place, but on the array that `filter` has just made, so the catalogue keeps
  // its order. A `sort_order` of "3" counts as 3 and a missing one as 0; equal ones stay in
  // catalogue order.
  const listed = voicesOf('minimax', catalog)
    ?.sort((a, b) => (Number(a.sort_order) || 0) - (Number(b.sort_order) || 0))
    .map(voice => ({
      id: voice.voice_id,
      name: textOrEmpty(voice.name) || miniMaxNameOf(voice.voice_id),
      gender: givenText(voice.gender),
      langLabel: textOrEmpty(voice.lang_label) || '中文',
      previewUrl: trustedAddress(voice.preview_url),
      script: givenText(voice.extra?.script),
      age: givenText(voice.age),
      trait: givenText(voice.trait),
      avatar: trustedAddress(voice.avatar_url) ?? trustedAddress(voice.extra?.avatar_url),
    }));
  // Built-in voices have no sample address, gender or avatar, so their rows show a name alone
  // unless the settings supply a sample.
  return listed ?? Object.entries(builtInMiniMaxNames).map(([id, name]) => ({ id, name, langLabel: '中文' }));
}
