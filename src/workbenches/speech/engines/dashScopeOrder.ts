import { describeSpeechFailure } from '../failure/describeSpeechFailure';
import type { SpeechFailure } from '../failure/records';
import type { TtsPageId } from '../records';

/** DashScope's keys begin with it. */
const keyPrefix = 'sk-';
export const keyForm = `阿里云百炼 API Key（格式：${keyPrefix}xxx）`;

/** What is wrong with the user's own key. */
export function keyProblem(key: string): string | undefined {
  if (!key) return `请先配置${keyForm}`;
  return key.startsWith(keyPrefix) ? undefined : `请使用${keyForm}`;
}

/** How an order that starts now is told of if it fails. */
export function failureOf(
  modelId: string,
  { mode, voice, text }: { mode: string; voice: string; text: string },
): (error: unknown) => SpeechFailure {
  const startedAt = Date.now();
  return error =>
    describeSpeechFailure(error, 'generate', {
      page: 'audio-gen' satisfies TtsPageId,
      action: 'generate',
      modelId,
      mode,
      params: [`音色：${voice || '未选择'}`, `文本：${text.length} 字`],
      startedAt,
    });
}
