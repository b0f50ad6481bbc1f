/*
 * Gives speech providers a shared contract, a check of the text and a way to turn an audio link
 * into a data URL. Subclasses supply the voices, the length limit and the synthesis; the base
 * class doesn't run the check by itself.
 */
import type { WordTime } from '@/common/bridge/speechApi';
import { failedAt } from '@/common/errors';
import { mediaUrlToBlob } from '../media/loadMedia';
import { runMediaJob } from '../media/runMediaJob';
import { BaseProvider } from '../providers/baseProvider';
import type { PaidOrder } from '../transport/paidOrder';

export interface SpeechParams {
  text: string;
  apiKey: string;
  voiceId?: string;
  model?: string;
  order: PaidOrder;
}

export interface SpeechResult {
  audioUrl: string;
  /** Always 0: DashScope doesn't tell. */
  duration: number;
  format: string;
  /** When each word is heard, where that was asked for. */
  words?: WordTime[];
  provider: 'qwen-tts' | 'qwen-tts-websocket' | 'cosyvoice-tts';
}

/** The common part of DashScope's two speech services. The user's own key comes with every call. */
export abstract class TTSProvider<Voice, Params extends SpeechParams> extends BaseProvider {
  abstract readonly voices: readonly Voice[];
  abstract readonly maxTextLength: number;
  abstract generateSpeech(params: Params): Promise<SpeechResult>;

  validateTextLength(text: string): void {
    if (!text.trim()) throw new Error('请输入要转换的文本内容');
    // Counts code points, not UTF-16 units, so the number in the message agrees with the limit for
    // emoji as well.
    const { length } = [...text];
    if (length > this.maxTextLength)
      throw new Error(`文本长度超过限制（当前 ${length}/${this.maxTextLength} 字符）`);
  }

  async downloadAudioToBase64(url: string): Promise<string> {
    try {
      const blob = await mediaUrlToBlob(url);
      // A blob whose type isn't audio is wrapped anew as audio/mpeg. Only the label changes, not
      // the bytes: application/octet-stream would otherwise end up in the data URL.
      return await runMediaJob(
        'dataUrl',
        blob.type.startsWith('audio/') ? blob : new Blob([blob], { type: 'audio/mpeg' }),
      );
    } catch (cause) {
      throw failedAt('音频下载失败', cause);
    }
  }
}
