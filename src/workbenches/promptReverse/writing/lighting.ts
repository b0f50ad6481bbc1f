import { isRecord } from '@/common/isRecord';
import type { Fields } from '../records';
import { normalisePhrases } from './phrases';

/** The aspects of a lighting profile, with the words by which a prompt mentions them. */
const aspects = [
  {
    key: 'direction',
    label: '方向',
    pattern: /(侧|逆|顺|顶|底|正面)光|光线?(从|来自|由|方向)|[上下左右前后]方(的)?(来|打|入|主)?光/,
  },
  { key: 'quality', label: '软硬', pattern: /(柔和|柔软|柔|硬|散射|漫射|直射)(的)?[^，。；\n]{0,4}光|光质/ },
  { key: 'color', label: '色温', pattern: /色温|(暖|冷|中性)(色|调)?(的)?[^，。；\n]{0,3}光|(暖|冷)色调/ },
  { key: 'contrast', label: '明暗', pattern: /反差|明暗|光比|高光|阴影/ },
  { key: 'source', label: '光源', pattern: /光源|窗光|灯光|日光|阳光|烛光|霓虹|自然光|天光/ },
];

export const speaksOfLighting = (text: string): boolean =>
  /光线|光影|光照|打光|照明|灯光|逆光|侧光|顺光|顶光|柔光|阳光|日光|窗光|自然光/.test(text);

/** The profile's text for each aspect, in a fixed order. */
export function lightingFacts(profile: unknown): { text: string; isIn(prompt: string): boolean }[] {
  if (!isRecord(profile)) return [];
  return aspects.flatMap(({ key, label, pattern }) => {
    const description = normalisePhrases(profile[key]);
    return description ? { text: `${label}：${description}`, isIn: prompt => pattern.test(prompt) } : [];
  });
}

export const lightingText = ({ lighting, lighting_profile: profile }: Fields): string =>
  [normalisePhrases(lighting), ...lightingFacts(profile).map(({ text }) => text)].filter(Boolean).join('；');
