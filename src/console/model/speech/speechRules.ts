/*
 * Decides where a seed-audio run takes its voice from, and sums up a speaking model's settings in
 * one line. The model id picks the wording. For seed audio the summary asks the same rule as the
 * popover's note, so the two agree on the source.
 */
import type { AudioSettings } from '@/models/contract/generationConfig';
import { isGatewayTtsModel, isKlingTtsModel, isVoiceCloneModel } from '@/models/speech/gatewaySpeech';
import { isSeedAudioModel, seedAudioLimits } from '@/models/speech/seedAudio';
import type { LabelledValue } from '../records';
import { getMiniMaxVoices, getSeedAudioVoices, miniMaxNameOf } from '../voices/providerVoices';
import { getVoiceCatalog } from '../voices/voiceCatalog';
import { automaticVoice, KLING_TTS_LANGUAGES, TTS_EMOTIONS } from './speechOptions';

/**
 * A count that is left out is taken as 0.
 */
export interface SeedAudioRefCounts {
  audio?: number;
  image?: number;
}

/** The kind of reference from which a seed-audio run takes its voice. A picture wins over sounds. */
export function resolveSeedAudioRefMode({ audio = 0, image = 0 }: SeedAudioRefCounts) {
  // Pictures are checked first, so one picture and five sounds give 'image' without a warning
  // about the sounds.
  if (image > 0) {
    // Too many pictures don't change the mode, they only set overLimit. The texts spell out the
    // limits themselves, so they have to follow a change of seedAudioLimits.
    const overLimit = image > seedAudioLimits.images;
    const text = overLimit
      ? `参考图片：已选中 ${image} 张，最多 1 张，请取消多余选中`
      : '参考图片：已选中 1 张图片节点 · 本次按图生成，音色不生效';
    // The const assertion keeps each mode a literal, so callers get a union of three modes and not
    // a plain string.
    return { mode: 'image', overLimit, text } as const;
  }
  if (audio > 0) {
    const overLimit = audio > seedAudioLimits.audios;
    const text = overLimit
      ? `参考音频：已选中 ${audio} 条，最多 3 条，请取消多余选中`
      : `参考音频：已选中 ${audio} 个音频节点 · 本次复刻其音色，下方音色不生效`;
    return { mode: 'audio', overLimit, text } as const;
  }
  const text = '音色模式：使用下方音色 · 在画布选中音频节点=声音复刻，选中 1 张图片=按图生成';
  return { mode: 'speaker', overLimit: false, text } as const;
}

/**
 * A value that the list doesn't know is shown as it is.
 */
const labelIn = (options: readonly LabelledValue[], value: string) =>
  options.find(option => option.value === value)?.label ?? value;

/**
 * Empty parts are left out together with their dot: '', 'mp3' gives 'mp3'.
 */
const joined = (...parts: string[]) => parts.filter(Boolean).join('·');

export function summarizeTtsParams({ ttsVoiceId, ttsEmotion, ttsSpeed }: AudioSettings): string {
  const voice = getMiniMaxVoices(getVoiceCatalog()).find(({ id }) => id === ttsVoiceId);
  return joined(
    voice?.name ?? miniMaxNameOf(ttsVoiceId),
    labelIn(TTS_EMOTIONS, ttsEmotion),
    `语速${ttsSpeed.toFixed(2)}`,
  );
}

function seedAudioSource(voiceId: string, counts: SeedAudioRefCounts): string {
  const { mode } = resolveSeedAudioRefMode(counts);
  // The mode is 'audio' only for a count above 0, so the text can't read undefined.
  if (mode !== 'speaker') return mode === 'image' ? '参考图' : `参考音频×${counts.audio}`;
  // With || an empty name falls through to the id, and an empty id to the label of the automatic
  // voice.
  return getSeedAudioVoices().find(({ id }) => id === voiceId)?.name || voiceId || automaticVoice.label;
}

/** Empty for a model that doesn't speak. */
export function summarizeAudioParams(
  modelId: string,
  config: AudioSettings,
  counts: SeedAudioRefCounts,
): string {
  if (isGatewayTtsModel(modelId)) return summarizeTtsParams(config);
  if (isVoiceCloneModel(modelId)) return joined(config.vcBaseModel, `相似度${config.vcAccuracy}`);
  if (isKlingTtsModel(modelId)) {
    const language = labelIn(KLING_TTS_LANGUAGES, config.klingTtsVoiceLanguage);
    return joined(config.klingTtsVoiceId, language, `语速${config.klingTtsVoiceSpeed}`);
  }
  if (!isSeedAudioModel(modelId)) return '';
  const source = seedAudioSource(config.seedAudioVoiceId, counts);
  // This speed is an offset, not a factor: 0 means unchanged.
  return joined(source, config.seedAudioFormat, `语速${config.seedAudioSpeechRate}`);
}
