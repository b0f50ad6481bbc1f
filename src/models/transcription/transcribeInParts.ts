import { sha256Hex } from '@/common/contentHash';
import type { TranscriptSegment } from '@/common/cutBridge/methods';
import { errorCode } from '@/common/errors';
import { LruMap } from '@/common/lruMap';
import { type AudioPart, splitAudioForAsr } from './splitAudio';
import { type TranscribeRequest, transcribeAudio } from './transcribeAudio';
import { emptyTranscriptCode, emptyTranscriptError, mergePartSegments } from './transcript';

interface Recogniser {
  split?(audio: Blob): Promise<AudioPart[]>;
  transcribe?(request: TranscribeRequest): Promise<{ segments: TranscriptSegment[] }>;
}

export interface PartsRequest extends Omit<TranscribeRequest, 'sourceUrl'> {
  /** Names the uploads: "timeline" sends "timeline-part1.wav". */
  name: string;
}

/** The recognised speech of each part, by its bytes. Every part costs, so only a failed one is asked for again. */
const heardParts = new LruMap<string, Promise<TranscriptSegment[]>>(200);

/** Recognises speech of any length. Its parts are recognised side by side, and joined on the clock of the whole. */
export async function transcribeInParts(
  { name, ...request }: PartsRequest,
  { split = splitAudioForAsr, transcribe = transcribeAudio }: Recogniser = {},
): Promise<{ segments: TranscriptSegment[] }> {
  async function recognise(audio: Blob, sourceUrl: string): Promise<TranscriptSegment[]> {
    try {
      return (await transcribe({ ...request, audio, sourceUrl })).segments;
    } catch (error) {
      if (errorCode(error) !== emptyTranscriptCode) throw error;
      return [];
    }
  }

  async function hear({ audio, offsetSec }: AudioPart, at: number) {
    const { model = '', language = '' } = request;
    const key = [model, language, await sha256Hex(audio)].join(' ');
    const heard = heardParts.get(key) ?? recognise(audio, `${name}-part${at + 1}.wav`);
    heardParts.set(key, heard);
    const segments = await heard.catch(error => {
      heardParts.delete(key);
      throw error;
    });
    return { offsetSec, segments };
  }

  const parts = await split(request.audio);
  const segments = mergePartSegments(await Promise.all(parts.map(hear)));
  if (segments.length === 0) throw emptyTranscriptError();
  return { segments };
}
