import type { TranscriptSegment } from '@/common/cutBridge/methods';
import { errorCode } from '@/common/errors';
import { toPcm16, wavFile } from '@/common/wav';
import { emptyTranscriptCode, type TranscribeRequest, transcribeAudio } from './transcribeAudio';

const rate = 16_000;
/** The service takes no longer file. */
const longestPart = 140 * rate;
const searched = 20 * rate;
const pause = rate / 5;

function loudness(samples: Float32Array): number {
  return samples.reduce((peak, sample) => Math.max(peak, Math.abs(sample)), 0);
}

/** In the quietest moment towards the part's end, so that no word is cut in two. */
function endOfPart(samples: Float32Array, start: number): number {
  const limit = start + longestPart;
  if (limit >= samples.length) return samples.length;
  let quietest = { at: limit, level: Infinity };
  for (let at = limit - searched; at + pause <= limit; at += pause / 2) {
    const level = loudness(samples.subarray(at, at + pause));
    if (level <= quietest.level) quietest = { at: at + pause / 2, level };
  }
  return quietest.at;
}

/** Silent parts are left out: they would be paid for too. */
export function splitSamples(samples: Float32Array): { audio: Blob; offsetSec: number }[] {
  const parts = [];
  for (let start = 0, end = 0; start < samples.length; start = end) {
    end = endOfPart(samples, start);
    const part = samples.subarray(start, end);
    if (loudness(part) > 0.001)
      parts.push({ audio: wavFile([toPcm16(part)], rate), offsetSec: start / rate });
  }
  return parts;
}

export async function splitAudioForAsr(audio: Blob) {
  const decoded = await new OfflineAudioContext(1, 1, rate).decodeAudioData(await audio.arrayBuffer());
  const mono = decoded.getChannelData(0);
  if (decoded.numberOfChannels > 1) {
    decoded.getChannelData(1).forEach((sample, at) => {
      mono[at] = ((mono[at] ?? 0) + sample) / 2;
    });
  }
  return splitSamples(mono);
}

/** Speech of any length. One part after the other, so that nothing more is paid for once one has failed. */
export async function transcribeInParts(request: TranscribeRequest): Promise<TranscriptSegment[]> {
  const parts = await splitAudioForAsr(request.audio).catch(() => {
    throw new Error('音频无法解码，不能识别');
  });
  const segments: TranscriptSegment[] = [];
  for (const { audio, offsetSec } of parts) {
    const heard = await transcribeAudio({ ...request, audio }).catch(error => {
      if (errorCode(error) !== emptyTranscriptCode) throw error;
      return { segments: [] };
    });
    segments.push(
      ...heard.segments.map(({ text, start, end }) => ({
        text,
        start: start + offsetSec,
        end: end + offsetSec,
      })),
    );
  }
  return segments;
}
