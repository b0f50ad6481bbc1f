import { getParloApiKey } from '@/account/apiConfig';
import type { WordTime } from '@/common/bridge/speechApi';
import { spokenSeconds } from '@/common/speechText';
import type { QuoteItem } from '@/generation/prices/quotes/records';
import { buildSeedAudioBody, checkSeedAudioRequest, seedAudioPath } from '@/models/speech/seedAudio';
import { valueAt } from '@/models/tasks/readFields';
import { timeSpanProblems } from '../../script/plainScript';
import type { WordTimestamps } from '../../script/subtitles/wordCues';
import type { ReferenceItem, SeedGenerationInput } from './records';

export const seedModelId = 'parlo-seed-audio';

/** Above this the service tends to give up. */
export const longestSeconds = 120;

/** About how long the text takes to say. */
export const estimateSeconds = (text: string, speechRate: number): number =>
  spokenSeconds(text) / (1 + speechRate / 100);

/** How to make a speech that is too long for one order. */
export function segmentingAdvice(page: SeedGenerationInput['page']): string {
  const steps =
    page === 'speech'
      ? ['2. 逐段生成；', '3. 生成后再按顺序拼接。']
      : [
          '2. 先生成第一段；',
          '3. 生成下一段时，把上一段的结果加为参考音频(注意参考音频最多30s)，并在正文里写明「参考 @音频1 的音色和风格继续」，前后声音即可保持一致。',
        ];
  return ['建议分段生成：', '1. 把文本拆成几段，每段约 500 字以内；', ...steps].join('\n');
}

/** The sounds that a text cites go by their place in the list. */
const citedSounds = (text: string): number =>
  Math.max(0, ...Array.from(text.matchAll(/@音频(\d{1,2})/g), ([, place]) => Number(place)));

/** What is wrong with an order, before anything is uploaded or paid. */
export function checkSeedGeneration({ mode, text, refItems }: SeedGenerationInput): string | undefined {
  const images = refItems.filter(({ kind }) => kind === 'image').length;
  const sounds = refItems.length - images;
  if (mode === 'image-ref' && images === 0) return '请选择参考图';
  const cited = citedSounds(text);
  if (cited > sounds) return `文中提到了 @音频${cited}，请先添加这条参考音频`;
  const check = checkSeedAudioRequest({
    text,
    audioCount: sounds,
    imageCount: images,
    hasSpeaker: refItems.some(({ speaker }) => speaker),
  });
  return timeSpanProblems(text) || (check.ok ? undefined : check.error);
}

/** The addresses of sounds and pictures must be reachable for the service; voices go by their ids. */
export function seedParams(
  input: SeedGenerationInput,
  addressOf: (item: ReferenceItem) => string | undefined,
) {
  const { refItems, text, format, sampleRate, speechRate, loudnessRate, pitchRate, enableSubtitle } = input;
  const image = refItems.find(({ kind }) => kind === 'image');
  return {
    text,
    format,
    sampleRate,
    speechRate,
    loudnessRate,
    pitchRate,
    enableSubtitle,
    imageUrl: image && addressOf(image),
    audioRefs: image
      ? []
      : refItems.map(item => (item.speaker ? { speaker: item.speaker } : { audioUrl: addressOf(item) })),
  };
}

/** The price follows the text: references needn't be uploaded for it. */
export function seedQuote(input: SeedGenerationInput): QuoteItem | undefined {
  if (!getParloApiKey() || checkSeedGeneration(input)) return undefined;
  const voices = input.refItems.filter(({ kind }) => kind === 'voice');
  const body = buildSeedAudioBody(seedParams({ ...input, refItems: voices }, () => undefined));
  const request = { path: seedAudioPath, method: 'POST' as const, body };
  return { modelId: seedModelId, request, multiplier: 1, unit: '段' };
}

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

/** The words of an answer's subtitle. */
export function readTimestamps(subtitle: unknown, seconds: number): WordTimestamps | undefined {
  const words = listOf(valueAt(subtitle, 'sentences')).flatMap(sentence =>
    listOf(valueAt(sentence, 'words')),
  );
  const timestamps = words.flatMap((word): WordTime[] => {
    const [text, begin, end] = ['text', 'start_time', 'end_time'].map(field => valueAt(word, field));
    return typeof text === 'string' ? [{ word: text, begin_time: Number(begin), end_time: Number(end) }] : [];
  });
  if (timestamps.length === 0) return undefined;
  const text = valueAt(subtitle, 'text');
  return { text: typeof text === 'string' ? text : '', timestamps, duration: Math.round(seconds * 1000) };
}
