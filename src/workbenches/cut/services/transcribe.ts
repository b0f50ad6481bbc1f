import type { FetchedMedia, TranscriptSegment } from '@/common/cutBridge/methods';
import { errorCode } from '@/common/errors';
import type { AudioPart } from '@/models/transcription/splitAudio';
import type { TranscribeRequest } from '@/models/transcription/transcribeAudio';
import {
  emptyTranscriptCode,
  emptyTranscriptError,
  mergePartSegments,
} from '@/models/transcription/transcript';

interface Recogniser {
  getCredentials(): { baseUrl: string; apiKey?: string };
  split(audio: Blob): Promise<AudioPart[]>;
  transcribe(request: TranscribeRequest): Promise<{ segments: TranscriptSegment[] }>;
}

/** The speech of a whole cut. Its parts are recognised side by side. */
export async function transcribeTimelineAudio(
  { bytes, mimeType }: FetchedMedia,
  { getCredentials, split, transcribe }: Recogniser,
): Promise<{ segments: TranscriptSegment[] }> {
  const { baseUrl, apiKey = '' } = getCredentials();
  if (!baseUrl || !apiKey) throw new Error('转写服务未配置，请先登录后重试');
  const parts = await split(new Blob([bytes], { type: mimeType })).catch(cause => {
    throw new Error('时间线音频解码失败，无法识别字幕', { cause });
  });

  async function recognise({ audio, offsetSec }: AudioPart, at: number) {
    try {
      const { segments } = await transcribe({
        baseUrl,
        apiKey,
        audio,
        sourceUrl: `timeline-part${at + 1}.wav`,
      });
      return { offsetSec, segments };
    } catch (error) {
      if (errorCode(error) !== emptyTranscriptCode) throw error;
      return { offsetSec, segments: [] };
    }
  }
  const segments = mergePartSegments(await Promise.all(parts.map(recognise)));
  if (segments.length === 0) throw emptyTranscriptError();
  return { segments };
}
