import { qwenTTSProvider } from '@/models/providers/registry';
import { wishOf } from '@/orders/wishOf';
import { keyProblem } from '../../engines/dashScopeOrder';
import { describeSpeechFailure } from '../../failure/describeSpeechFailure';
import { createSpeechRun } from '../../stores/speechRun';
import { voiceLanguage } from '../languages';
import { type MadeVoice, voiceTrial } from '../voiceOrders';

export const mostPreviewCharacters = 500;

/** Cloned voices trying out a few words. */
export const previewRun = createSpeechRun<Required<MadeVoice>>('voice-preview');

/** Lets a cloned voice say the text. */
export function previewClone(voiceId: string, text: string, language: string, apiKey: string): void {
  const problem = text.trim() ? keyProblem(apiKey) : '请先输入试听文本';
  if (problem) {
    previewRun.fail(problem);
    return;
  }
  const startedAt = Date.now();
  void previewRun.start(
    orders => {
      const params = { text: text.trim(), voiceId, languageType: voiceLanguage(language).type };
      return orders.order(voiceTrial, {
        wish: wishOf(params),
        async send({ order }) {
          const { audioUrl } = await qwenTTSProvider.generateSpeech({ ...params, apiKey, order });
          return { voiceId, audioUrl };
        },
      });
    },
    error =>
      describeSpeechFailure(error, 'preview', {
        page: 'voice-clone',
        action: 'preview',
        params: [`音色：${voiceId}`],
        startedAt,
      }),
    { isOwnKey: true },
  );
}
