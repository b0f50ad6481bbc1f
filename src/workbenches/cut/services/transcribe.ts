import { askToLogIn } from '@/account/login/askToLogIn';
import type { FetchedMedia, TranscriptSegment } from '@/common/cutBridge/methods';
import { splitAudioForAsr } from '@/models/transcription/splitAudio';
import { transcribeInParts } from '@/models/transcription/transcribeInParts';

/** The speech of a whole cut. */
export async function transcribeTimelineAudio(
  { bytes, mimeType }: FetchedMedia,
  { baseUrl, apiKey }: { baseUrl: string; apiKey?: string },
): Promise<{ segments: TranscriptSegment[] }> {
  if (!baseUrl || !apiKey) {
    void askToLogIn('请先登录后再识别字幕');
    throw new Error('转写服务未配置，请先登录后重试');
  }
  const split = (audio: Blob) =>
    splitAudioForAsr(audio).catch(cause => {
      throw new Error('时间线音频解码失败，无法识别字幕', { cause });
    });
  const audio = new Blob([bytes], { type: mimeType });
  return transcribeInParts({ baseUrl, apiKey, audio, name: 'timeline' }, { split });
}
