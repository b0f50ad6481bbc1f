import { qwenTTSProvider } from '@/models/providers/registry';
import { persistLibraryMedia } from '@/storage/assets/persistMedia';
import { describeSpeechFailure } from '../../speech/failure/describeSpeechFailure';
import { createSpeechRun } from '../../speech/stores/speechRun';
import { voiceLanguage } from '../languages';

export const mostPreviewCharacters = 500;

interface ClonePreview {
  audioUrl: string;
  voiceId: string;
}

/** Cloned voices trying out a few words. */
export const previewRun = createSpeechRun<ClonePreview>('voice-preview');

const noKey = '请先配置阿里云百炼 API Key（格式：sk-xxx）';

/** Lets a cloned voice say the text. */
export function previewClone(voiceId: string, text: string, language: string, apiKey: string): void {
  const missing = text.trim() ? noKey : '请先输入试听文本';
  if (!text.trim() || !apiKey) {
    previewRun.fail(missing);
    return;
  }
  const startedAt = Date.now();
  void previewRun.start(
    async () => {
      const { audioUrl } = await qwenTTSProvider.generateSpeech({
        apiKey,
        text: text.trim(),
        voiceId,
        languageType: voiceLanguage(language).type,
      });
      return { voiceId, audioUrl: await persistLibraryMedia(audioUrl, 'audio') };
    },
    error =>
      describeSpeechFailure(error, 'preview', {
        page: 'voice-clone',
        action: 'preview',
        params: [`音色：${voiceId}`],
        startedAt,
      }),
  );
}
