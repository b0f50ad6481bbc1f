import { platformHost } from '@/platform/platformHost';
import { required } from '../contract/requestFields';
import { firstText } from '../tasks/readFields';
import type { PaidOrder } from '../transport/paidOrder';
import {
  audioOf,
  dashScopeUrl,
  failAs,
  httpClientDashscope,
  payDashscope,
  requireDesktop,
  voiceDetails,
} from './dashScope';
import { type QwenVoice, qwenTtsVoices, takesInstructions } from './qwenVoices';
import { type SpeechParams, type SpeechResult, TTSProvider } from './ttsProvider';

const usualVoice = 'Cherry';
const usualModel = 'qwen3-tts-flash';
const instructedModel = 'qwen3-tts-instruct-flash';
const clonedVoiceModel = 'qwen3-tts-vc-realtime-2026-01-15';
const designedVoiceModel = 'qwen3-tts-vd-2026-01-26';

/** The voices that users make, by how their names begin. */
const madeVoiceKinds = [
  { prefix: 'qwen-tts-vc-', service: 'qwen-voice-enrollment', usualModel: clonedVoiceModel },
  { prefix: 'qwen-tts-vd-', service: 'qwen-voice-design', usualModel: designedVoiceModel },
];

/** Whether the user made this voice. Such a voice has its own language and model. */
export const isMadeQwenVoice = (voiceId: string): boolean =>
  madeVoiceKinds.some(({ prefix }) => voiceId.startsWith(prefix));

interface QwenSpeechParams extends SpeechParams {
  languageType?: string;
  instructions?: string;
  optimizeInstructions?: boolean;
}

interface VoiceDesign {
  apiKey: string;
  voicePrompt: string;
  previewText: string;
  preferredName: string;
  language?: string;
  order: PaidOrder;
}

/** A voice that the user made, as DashScope lists it. */
export interface MadeQwenVoice {
  voice: string;
  /** "2025-08-11 17:59:32" */
  gmt_create?: string;
  /** The only model that it speaks with. */
  target_model?: string;
  /** The description from which a designed voice was made. */
  voice_prompt?: string;
}

const manageVoices = (apiKey: string, model: string, input: object) =>
  httpClientDashscope(dashScopeUrl('voices'), apiKey, { model, input });

/** Costs money. */
const createVoice = (
  { apiKey, order }: Pick<VoiceDesign, 'apiKey' | 'order'>,
  model: string,
  input: object,
  parameters?: object,
) =>
  payDashscope(
    dashScopeUrl('voices'),
    apiKey,
    { model, input: { action: 'create', ...input }, parameters },
    order,
  );

export class QwenTTSProvider extends TTSProvider<QwenVoice, QwenSpeechParams> {
  readonly voices = qwenTtsVoices;
  readonly maxTextLength = 600;
  private readonly targetModels = new Map<string, string>();

  constructor() {
    super({ providerId: 'qwen-tts', name: 'Qwen-TTS (阿里云)', baseUrl: dashScopeUrl('synthesis') });
  }

  async generateSpeech(params: QwenSpeechParams): Promise<SpeechResult> {
    this.validateTextLength(params.text);
    const model = await this.modelOf(params);
    return model.includes('realtime')
      ? this.generateSpeechWebSocket({ ...params, model })
      : this.generateSpeechHTTP({ ...params, model });
  }

  /** A voice that the user made speaks only with the model that it was made for, and few speak as they are told. */
  private async modelOf({ voiceId = '', apiKey, model }: QwenSpeechParams): Promise<string> {
    const made = madeVoiceKinds.find(({ prefix }) => voiceId.startsWith(prefix));
    if (!made)
      return !model || (model === instructedModel && !takesInstructions(voiceId || usualVoice))
        ? usualModel
        : model;
    if (!this.targetModels.has(voiceId)) await this.listVoices(made.service, apiKey).catch(() => []);
    return this.targetModels.get(voiceId) ?? made.usualModel;
  }

  private async generateSpeechHTTP({
    text,
    apiKey,
    languageType = 'Chinese',
    ...params
  }: QwenSpeechParams): Promise<SpeechResult> {
    const voice = params.voiceId || usualVoice;
    const { model } = params;
    const isInstructed = model === instructedModel;
    const input = {
      text,
      voice,
      language_type: isMadeQwenVoice(voice) ? undefined : languageType,
      instructions: (isInstructed && params.instructions) || undefined,
      optimize_instructions: isInstructed ? params.optimizeInstructions !== false : undefined,
    };
    const body = { model, input };
    const reply = await payDashscope(dashScopeUrl('synthesis'), apiKey, body, params.order).catch(failAs(''));
    const audioUrl = required(firstText(reply, ['output.audio.url']), 'TTS 生成失败：未返回音频 URL');
    return { audioUrl, duration: 0, format: 'wav', provider: 'qwen-tts' };
  }

  private async generateSpeechWebSocket({
    text,
    apiKey,
    voiceId = '',
    languageType,
    order,
    model = clonedVoiceModel,
  }: QwenSpeechParams): Promise<SpeechResult> {
    requireDesktop('复刻音色');
    await order.leaves();
    const audioUrl = await platformHost.process
      .ttsWebSocketSynthesize({ model, apiKey, voice: voiceId, text, languageType })
      .then(audioOf)
      .catch(failAs('WebSocket 语音合成失败: '));
    return { audioUrl, duration: 0, format: 'wav', provider: 'qwen-tts-websocket' };
  }

  async designVoice({ apiKey, voicePrompt, previewText, preferredName, language, order }: VoiceDesign) {
    const input = {
      target_model: designedVoiceModel,
      voice_prompt: voicePrompt,
      preview_text: previewText,
      preferred_name: preferredName,
      language,
    };
    const { output } = await createVoice({ apiKey, order }, 'qwen-voice-design', input, {
      sample_rate: 24_000,
      response_format: 'wav',
    }).catch(failAs('声音设计失败: '));
    const [voice, preview, targetModel = designedVoiceModel] = [
      'voice',
      'preview_audio.data',
      'target_model',
    ].map(path => firstText(output, [path]));
    if (!voice || !preview) throw new Error('声音设计失败：未返回音色 ID 或预览音频');
    return { voice, previewAudio: `data:audio/wav;base64,${preview}`, targetModel };
  }

  /** Answers the new voice's id. */
  async cloneVoice(
    audio: string,
    preferredName: string,
    apiKey: string,
    {
      targetModel = clonedVoiceModel,
      text = '',
      language = '',
      order,
    }: { targetModel?: string; text?: string; language?: string; order: PaidOrder },
  ): Promise<string> {
    const enroll = async () =>
      createVoice({ apiKey, order }, 'qwen-voice-enrollment', {
        target_model: targetModel,
        preferred_name: preferredName,
        audio: { data: audio.startsWith('data:') ? audio : await this.downloadAudioToBase64(audio) },
        text: text || undefined,
        language: language || undefined,
      });
    const reply = await enroll().catch(failAs('音色克隆失败: '));
    return required(firstText(reply, ['output.voice']), '音色克隆失败：未返回音色 ID');
  }

  async listVoices(model: string, apiKey: string, pageSize = 100, pageIndex = 0): Promise<MadeQwenVoice[]> {
    const input = { action: 'list', page_size: pageSize, page_index: pageIndex };
    const reply = await manageVoices(apiKey, model, input).catch(failAs('查询音色列表失败: '));
    const listed: MadeQwenVoice[] = reply.output?.voice_list ?? [];
    for (const { voice, target_model: target } of listed) if (target) this.targetModels.set(voice, target);
    return listed;
  }

  queryVoice(voice: string, model: string, apiKey: string) {
    return voiceDetails(manageVoices(apiKey, model, { action: 'query', voice }));
  }

  async deleteVoice(voice: string, model: string, apiKey: string): Promise<void> {
    await manageVoices(apiKey, model, { action: 'delete', voice }).catch(failAs('删除音色失败: '));
  }
}
