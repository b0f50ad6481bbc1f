import type { AudioSettings } from '../contract/generationConfig';
import type { OnProgress } from '../contract/generationParams';
import { upstreamName } from '../contract/upstreamName';
import { klingTtsMaxCharacters } from '../definitions/audioModels';
import { resolveModelRoute } from '../definitions/modelRoutes';
import { pollGatewayTaskUrl, submitGatewayTask } from '../tasks/gatewayTask';
import type { Payment } from '../transport/gateway';
import type { SpeechCheck } from './seedAudio';

/** Speech that the maker's gateway makes as tasks of this category. Prices are asked for with the same bodies. */
export const speechCategory = 'text-to-audio';

export const isGatewayTtsModel = (modelId: string): boolean => modelId.startsWith('parlo-minimax-speech-');
export const isVoiceCloneModel = (modelId: string): boolean => modelId === 'parlo-minimax-voice-clone';
export const isKlingTtsModel = (modelId: string): boolean => modelId === 'parlo-kling-tts';

export interface SpeechRequest extends Partial<AudioSettings> {
  /** The internal id. */
  model: string;
  apiModelId?: string;
  text: string;
}

const upstreamModelOf = ({ model, apiModelId }: SpeechRequest) =>
  upstreamName(apiModelId || resolveModelRoute(model).apiModelId);

export function buildGatewayTtsBody(request: SpeechRequest) {
  const { text, ttsVoiceId, ttsEmotion, ttsSpeed = 1, ttsVolume = 1, ttsPitch = 0 } = request;
  return {
    model: upstreamModelOf(request),
    text,
    extra: {
      voice_id: ttsVoiceId || 'Wise_Woman',
      ...(ttsEmotion && { emotion: ttsEmotion }),
      speed: ttsSpeed,
      volume: ttsVolume,
      pitch: ttsPitch,
    },
  };
}

export function checkKlingTtsText(text: string): SpeechCheck {
  if (!text.trim()) return { ok: false, error: '请输入要合成的文本' };
  const { length } = [...text];
  if (length <= klingTtsMaxCharacters) return { ok: true };
  return {
    ok: false,
    error: `可灵语音的文本最多 ${klingTtsMaxCharacters} 字（当前 ${length} 字），请缩短后重试`,
  };
}

export function buildKlingTtsBody(request: SpeechRequest) {
  const { text, klingTtsVoiceId, klingTtsVoiceLanguage, klingTtsVoiceSpeed = 1 } = request;
  return {
    model: upstreamModelOf(request),
    text,
    extra: {
      voice_id: klingTtsVoiceId || 'genshin_klee2',
      voice_language: klingTtsVoiceLanguage || 'zh',
      voice_speed: klingTtsVoiceSpeed,
    },
  };
}

/** Each reading registers a voice of its own, under a name that nobody has used. */
const newVoiceId = () =>
  `RH${Date.now().toString(36)}${Math.random().toString(36).slice(2, 8).padEnd(6, '0')}`;

export function buildVoiceCloneBody(request: SpeechRequest, referenceUrl: string) {
  const { text, vcBaseModel, vcNoiseReduction, vcVolumeNormalization, vcAccuracy, vcLanguageBoost } = request;
  return {
    model: upstreamModelOf(request),
    text,
    extra: {
      audio: referenceUrl,
      custom_voice_id: newVoiceId(),
      model: vcBaseModel || 'speech-02-hd',
      need_noise_reduction: Boolean(vcNoiseReduction),
      need_volume_normalization: Boolean(vcVolumeNormalization),
      ...(typeof vcAccuracy === 'number' && { accuracy: vcAccuracy }),
      ...(vcLanguageBoost && { language_boost: vcLanguageBoost }),
    },
  };
}

interface SpeechCall {
  baseUrl: string;
  apiKey: string;
}

interface SpeechOrder extends SpeechCall, Payment {
  body: Record<string, unknown>;
}

/** Answers the id of the task, to be stored before anybody waits for it. */
export const orderGatewaySpeech = ({ baseUrl, body, ...payment }: SpeechOrder): Promise<string> =>
  submitGatewayTask(baseUrl, payment, speechCategory, body);

/** Answers the audio's address. */
export const awaitGatewaySpeech = (
  { baseUrl, apiKey }: SpeechCall,
  taskId: string,
  onProgress?: OnProgress,
): Promise<string> => pollGatewayTaskUrl(baseUrl, apiKey, taskId, 'audio', onProgress);
