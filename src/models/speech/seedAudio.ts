/*
 * Turns a speech request into one paid POST and the reply into an address that can be played. The
 * check of the request stands apart: the sending path doesn't call it, so callers run it first.
 * Sending builds the body with at most one kind of reference, then posts and reads the reply under
 * a single time limit. Failures that leave open whether the speech was made are marked as such, so
 * that they can be told from plain refusals.
 */
import { upstreamName } from '../contract/upstreamName';
import { firstNumber, firstText, parseJson, valueAt } from '../tasks/readFields';
import { markIfUnknown, markOutcomeUnknown } from '../transport/deliveryOutcome';
import { parseMasked } from '../transport/errors';
import { gatewayFetch } from '../transport/gatewayFetch';
import type { PaidOrder } from '../transport/paidOrder';
import { captureRequestId } from '../transport/requestIds';
import { normalizeSeedAudioFormat, seedAudioDefaults, seedAudioFormats } from './seedAudioFormats';

export const seedAudioPath = '/v1/audio/generations';

export const seedAudioLimits = { characters: 3000, audios: 3, images: 1 } as const;

/** The longest sound that the model can continue. */
export const longestReferenceSeconds = 30;

export const isSeedAudioModel = (modelId: string | undefined): boolean => modelId === 'parlo-seed-audio';

/**
 * Of `imageUrl`, `audioRefs`, `audioUrls` and `speaker`, only the first in this order that isn't
 * empty is sent; the others are dropped without an error.
 */
export interface SeedAudioParams {
  text: string;
  /** A preset voice. */
  speaker?: string;
  audioUrls?: readonly string[];
  /** Presets and recordings mixed, in the order in which the text names them. */
  audioRefs?: readonly { speaker?: string; audioUrl?: string }[];
  imageUrl?: string;
  format?: string;
  /**
   * 0 counts as unset and becomes 24000, unlike the rates below, where 0 is sent as given.
   */
  sampleRate?: number;
  speechRate?: number;
  loudnessRate?: number;
  pitchRate?: number;
  enableSubtitle?: boolean;
}

export interface SeedAudioResult {
  /** An upstream link lapses after two hours. */
  audioUrl: string;
  /**
   * Present only when the reply itself carries the audio as base64.
   */
  dataUrl?: string;
  /** Seconds. */
  duration: number;
  /**
   * 0 when the reply doesn't tell, as with `duration`.
   */
  originalDuration: number;
  subtitle?: unknown;
}

export type SpeechCheck = { ok: true } | { ok: false; error: string };

/** Says what is wrong before anything is uploaded or paid. */
export function checkSeedAudioRequest({
  text,
  audioCount = 0,
  imageCount = 0,
  hasSpeaker = false,
}: {
  text: string;
  audioCount?: number;
  imageCount?: number;
  hasSpeaker?: boolean;
}): SpeechCheck {
  const { characters, audios, images } = seedAudioLimits;
  // The order decides which message is shown, as only the first broken rule is reported: two
  // images with one recording give the image limit, not the conflict. Spreading the text counts
  // code points, so an emoji that takes two UTF-16 units counts once.
  const rules: [isBroken: boolean, error: string][] = [
    [!text.trim(), '请输入要合成的文本'],
    [[...text].length > characters, `seed-audio 文本最多 ${characters} 字符，请缩短后重试`],
    [audioCount > audios, `seed-audio 最多支持 ${audios} 条参考音频，当前选中 ${audioCount} 条`],
    [imageCount > images, `seed-audio 最多支持 ${images} 张参考图，当前选中 ${imageCount} 张`],
    [imageCount > 0 && (audioCount > 0 || hasSpeaker), '参考图不能与参考音频或音色同时使用，请二选一'],
  ];
  const error = rules.find(([isBroken]) => isBroken)?.[1];
  return error ? { ok: false, error } : { ok: true };
}

/** The first kind that is there excludes the others. */
function referencesOf({ imageUrl, audioRefs = [], audioUrls = [], speaker }: SeedAudioParams) {
  // An entry with both a speaker and an address is sent as the speaker, and one with neither is
  // left out. With `audioUrls: ['', 'a']` and a speaker, the result is one `audio_url` and no
  // speaker.
  const kinds: object[][] = [
    imageUrl ? [{ image_url: imageUrl }] : [],
    audioRefs
      .filter(ref => ref.speaker || ref.audioUrl)
      .map(ref => (ref.speaker ? { speaker: ref.speaker } : { audio_url: ref.audioUrl })),
    audioUrls.filter(Boolean).map(url => ({ audio_url: url })),
    speaker ? [{ speaker }] : [],
  ];
  // Undefined when every kind is empty; the body then has no `references` key.
  return kinds.find(references => references.length > 0);
}

/** Prices are asked for with the same body. */
export function buildSeedAudioBody(params: SeedAudioParams) {
  const { speechRate, loudnessRate, pitchRate, enableSubtitle } = params;
  const references = referencesOf(params);
  return {
    model: upstreamName('seed-audio'),
    text_prompt: params.text,
    audio_config: {
      format: normalizeSeedAudioFormat(params.format),
      sample_rate: params.sampleRate || seedAudioDefaults.sampleRate,
      ...(typeof speechRate === 'number' && { speech_rate: speechRate }),
      ...(typeof loudnessRate === 'number' && { loudness_rate: loudnessRate }),
      ...(typeof pitchRate === 'number' && { pitch_rate: pitchRate }),
      ...(typeof enableSubtitle === 'boolean' && { enable_subtitle: enableSubtitle }),
    },
    ...(references && { references }),
  };
}

interface SeedAudioCall {
  baseUrl: string;
  apiKey: string;
  params: SeedAudioParams;
  timeoutMs?: number;
  signal?: AbortSignal;
  order: PaidOrder;
  /** The result for which the gateway's request id is remembered. */
  debugResultId?: string;
}

async function send({ baseUrl, apiKey, params, timeoutMs = 300_000, signal, order }: SeedAudioCall) {
  // Awaited before the timer starts, so this step doesn't use up the time limit, and nothing is
  // posted if it rejects.
  await order.leaves();
  const late = new AbortController();
  const timer = setTimeout(() => late.abort(), timeoutMs);
  try {
    const response = await gatewayFetch(baseUrl.replace(/\/+$/, '') + seedAudioPath, {
      method: 'POST',
      headers: { Authorization: `Bearer ${apiKey}`, 'Content-Type': 'application/json' },
      body: JSON.stringify(buildSeedAudioBody(params)),
      signal: signal ? AbortSignal.any([signal, late.signal]) : late.signal,
    });
    // Read inside the `try`, so that the time limit and the caller's signal also cover a body that
    // stalls after the headers.
    return { response, text: await response.text() };
  } catch (error) {
    // Tested before the caller's signal: once the limit has passed, the outcome counts as unknown
    // even if the caller has cancelled too.
    if (late.signal.aborted)
      throw markOutcomeUnknown(new Error('语音合成超时（超过 5 分钟未返回），请缩短文本后重试'));
    throw signal?.aborted ? error : markIfUnknown(error);
  } finally {
    clearTimeout(timer);
  }
}

/** The gateway answers when the speech is done. */
export async function synthesizeSeedAudio(call: SeedAudioCall): Promise<SeedAudioResult> {
  const { response, text } = await send(call);
  if (!response.ok) {
    const message =
      firstText(parseMasked(text), ['error.message']) ?? `语音合成失败（HTTP ${response.status}）`;
    // The status is attached first, so that it is already on the error when `markIfUnknown` judges
    // it.
    throw markIfUnknown(Object.assign(new Error(message), { status: response.status }));
  }
  captureRequestId(call.debugResultId, Object.fromEntries(response.headers));
  const reply = parseJson(text);
  // The gateway has answered with success, so the speech may exist although its reply can't be
  // read.
  if (reply === undefined) throw markOutcomeUnknown(new Error('语音合成返回内容无法解析，请重试'));
  const audio = firstText(reply, ['audio']);
  // The reply's format isn't read; the media type comes from the requested one, normalized as in
  // the body. An unknown 'flac' was sent as mp3 and is labelled audio/mpeg here too.
  const dataUrl =
    audio && `data:${seedAudioFormats[normalizeSeedAudioFormat(call.params.format)]};base64,${audio}`;
  const audioUrl = firstText(reply, ['url']) ?? dataUrl;
  if (!audioUrl) throw new Error('语音合成成功但未返回音频数据，请重试');
  return {
    audioUrl,
    dataUrl,
    duration: firstNumber(reply, ['duration']) ?? 0,
    originalDuration: firstNumber(reply, ['original_duration']) ?? 0,
    subtitle: valueAt(reply, 'subtitle'),
  };
}
