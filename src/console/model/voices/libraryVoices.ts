/*
 * Reshapes the seed-audio voices into library entries, whose scenes, languages and accents are
 * lists. The catalogue packs these into joined texts, so the parsers here cut them apart.
 */
import { seedAudioLanguageOrder } from './builtInVoices';
import { type PreviewMap, seedAudioPreviewUrl } from './previews';
import { getSeedAudioVoices, splitNames } from './providerVoices';
import type { LibraryVoice, SeedAudioVoice } from './records';

const languageNames: Record<string, string> = {
  zh: '中文',
  en: '英语',
  ja: '日语',
  ko: '韩语',
  de: '德语',
  es: '西班牙语',
  fr: '法语',
  it: '意大利语',
  ru: '俄语',
  'zh-yue': '粤语',
  'zh-dongbei': '东北话',
  'zh-shaanxi': '陕西话',
  'zh-shanxi': '陕西话',
  'zh-minnan': '闽南话',
  'zh-min': '闽南话',
  'zh-bj': '北京话',
  'zh-nj': '南京话',
  'zh-sc': '四川话',
  'zh-sh': '上海话',
  'zh-tj': '天津话',
};

const sceneNames: Record<string, string> = { 教育场景: '教学场景' };

export const languageName = (code: string): string => languageNames[code] ?? code;

/**
 * "中文、英语；方言 四川、东北" gives 中文 and 英语: what follows the first "；" is not a language.
 */
export const parseVoiceLanguages = (detail: string): string[] => splitNames(detail.split('；')[0]);

/**
 * The same text gives 四川 and 东北. A detail without "方言 " gives an empty list.
 */
export const parseVoiceAccents = (detail: string): string[] => splitNames(/方言 (.*)/s.exec(detail)?.[1]);

function scenesOf({ scene, langDetail }: SeedAudioVoice): string[] {
  // Each part loses what follows a slash before it is renamed, so "教育场景/a" becomes 教学场景. Two parts
  // can end up alike, hence the set at the end.
  const scenes = splitNames(scene)
    .filter(part => !seedAudioLanguageOrder.includes(part))
    .map(part => part.replace(/\/.*/s, ''))
    .map(name => sceneNames[name] ?? name);
  if (parseVoiceLanguages(langDetail).length > 1) scenes.push('多语种');
  return [...new Set(scenes)];
}

export function seedAudioLibraryVoices(overrides: PreviewMap): LibraryVoice[] {
  // The markers for a missing value, '' for the avatar and -1 for the heat, become `undefined`
  // here.
  return getSeedAudioVoices().map(voice => {
    const { id, name, trait, line, gender, age, publishedAt } = voice;
    return {
      id,
      name,
      trait,
      line,
      gender,
      age,
      publishedAt,
      provider: 'seed-audio',
      avatar: voice.avatar || undefined,
      scenes: scenesOf(voice),
      languages: [voice.langLabel],
      accents: parseVoiceAccents(voice.langDetail),
      previewUrl: seedAudioPreviewUrl(id, overrides),
      heat: voice.heat >= 0 ? voice.heat : undefined,
    };
  });
}
