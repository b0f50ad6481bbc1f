import type { CosyVoiceRequest } from '@/common/bridge/speechApi';
import { platformHost } from '@/platform/platformHost';
import { nonEmpty, required } from '../contract/requestFields';
import { firstText } from '../tasks/readFields';
import type { PaidOrder } from '../transport/paidOrder';
import { type CosyVoiceVoice, cosyVoiceVoices } from './cosyVoices';
import {
  audioOf,
  dashScopeUrl,
  failAs,
  httpClientDashscope,
  payDashscope,
  requireDesktop,
  voiceDetails,
} from './dashScope';
import { type SpeechParams, type SpeechResult, TTSProvider } from './ttsProvider';

const defaultModel = 'cosyvoice-v3-flash';

type CosyVoiceParams = SpeechParams & Omit<CosyVoiceRequest, 'model' | 'voice'>;

/** A voice that the user cloned, as DashScope lists it. */
export interface MadeCosyVoice {
  voice: string;
  voice_id?: string;
  gmt_create?: string;
  language?: string;
  voice_prompt?: string;
  /** "OK" once it may speak. */
  status?: string;
}

const manageVoices = (apiKey: string, input: object, ask = httpClientDashscope) =>
  ask(dashScopeUrl('voices'), apiKey, { model: 'voice-enrollment', input });

export class CosyVoiceTTSProvider extends TTSProvider<CosyVoiceVoice, CosyVoiceParams> {
  readonly voices = cosyVoiceVoices;
  readonly maxTextLength = 20_000;

  constructor() {
    super({
      providerId: 'cosyvoice-tts',
      name: 'CosyVoice TTS (阿里云)',
      baseUrl: dashScopeUrl('inference'),
    });
  }

  async generateSpeech({
    voiceId = '',
    model,
    format = 'mp3',
    volume,
    rate,
    pitch,
    order,
    ...rest
  }: CosyVoiceParams): Promise<SpeechResult> {
    this.validateTextLength(rest.text);
    requireDesktop('CosyVoice 语音合成');
    await order.leaves();
    const levels = { volume: volume ?? 50, rate: rate || 1, pitch: pitch || 1 };
    const { audioUrl, words } = await platformHost.process
      .cosyvoiceWebSocketSynthesize({
        ...rest,
        ...levels,
        model: model || defaultModel,
        voice: voiceId,
        format,
      })
      .then(answer => ({ audioUrl: audioOf(answer), words: answer.success ? answer.words : undefined }))
      .catch(failAs('CosyVoice 语音合成失败: '));
    return { audioUrl, duration: 0, format, words, provider: 'cosyvoice-tts' };
  }

  /** Answers the new voice's id. */
  async cloneVoice(
    prefix: string,
    url: string,
    apiKey: string,
    targetModel = defaultModel,
    languageHints: string[] = [],
    order: PaidOrder,
  ): Promise<string> {
    const input = {
      action: 'create_voice',
      target_model: targetModel,
      prefix,
      url,
      language_hints: nonEmpty(languageHints),
    };
    const reply = await manageVoices(apiKey, input, (...request) => payDashscope(...request, order)).catch(
      failAs('音色克隆失败: '),
    );
    return required(firstText(reply, ['output.voice_id']), '音色克隆失败：未返回音色 ID');
  }

  async listVoices(
    prefix: string | null,
    apiKey: string,
    pageSize = 100,
    pageIndex = 0,
  ): Promise<MadeCosyVoice[]> {
    const input = {
      action: 'list_voice',
      page_size: pageSize,
      page_index: pageIndex,
      prefix: prefix || undefined,
    };
    const reply = await manageVoices(apiKey, input).catch(failAs('查询音色列表失败: '));
    const listed: MadeCosyVoice[] = reply.output?.voice_list ?? [];
    return listed.map(entry => ({ ...entry, voice: entry.voice_id ?? entry.voice }));
  }

  queryVoice(voiceId: string, apiKey: string) {
    return voiceDetails(manageVoices(apiKey, { action: 'query_voice', voice_id: voiceId }));
  }

  async deleteVoice(voiceId: string, apiKey: string): Promise<void> {
    await manageVoices(apiKey, { action: 'delete_voice', voice_id: voiceId }).catch(failAs('删除音色失败: '));
  }

  async updateVoice(voiceId: string, url: string, apiKey: string): Promise<void> {
    await manageVoices(apiKey, { action: 'update_voice', voice_id: voiceId, url }).catch(
      failAs('更新音色失败: '),
    );
  }
}
