import type { LibraryVoice } from '@/console/model/voices/records';
import { getCurrentConfigs } from '@/platform/features/currentConfigs';
import { hasSpeechPage, speechPages } from '../../shell/pages';

export function recommendedCount(): number {
  const count: unknown = getCurrentConfigs()['tts.voiceLibrary.recommendCount'];
  return Number.isInteger(count) && Number(count) > 0 ? Number(count) : 6;
}

export const sortLabels = { newest: '按照上新日期排序', heat: '按照热门排序' } as const;
export type VoiceSort = keyof typeof sortLabels;

export function sortVoices(voices: readonly LibraryVoice[], by: VoiceSort): LibraryVoice[] {
  const timeOf = ({ publishedAt = '' }: LibraryVoice) => Date.parse(publishedAt) || 0;
  const heatOf = ({ heat = -1 }: LibraryVoice) => heat;
  const rank = by === 'newest' ? timeOf : heatOf;
  return voices.toSorted((a, b) => rank(b) - rank(a));
}

export interface VoiceCollection {
  id: string;
  label: string;
  description: string;
  /** The name of the collection's pictures below "tts/collections". */
  picture: string;
  holds(voice: LibraryVoice): boolean;
}

export const featuredCollections: readonly VoiceCollection[] = [
  {
    id: 'featured:tts2',
    label: 'TTS 2.0 最佳音色',
    description: '细腻控制，语音表现力更强',
    picture: 'tts2',
    holds: ({ line }) => line !== '1.0',
  },
  {
    id: 'featured:foreign',
    label: '外语音色',
    description: '支持英语、日语等数十种语言',
    picture: 'foreign',
    holds: ({ languages }) => !languages.includes('中文'),
  },
];

/** The pages on which users make voices, as far as they are switched on. */
export const voiceCreationPages = () =>
  speechPages.filter(({ id }) => (id === 'voice-clone' || id === 'voice-design') && hasSpeechPage(id));

export function creationHint(): string {
  const names = voiceCreationPages().map(({ label }) => label);
  return names.length > 0 ? `去「${names.join('」或「')}」创作一个` : '创作音色的功能暂未开放';
}
