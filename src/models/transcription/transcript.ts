import type { TranscriptSegment } from '@/common/cutBridge/methods';
import { codedError } from '@/common/errors';
import { TaskFailedError } from '../tasks/taskFailedError';

/** The code for audio in which nobody speaks. `transcribeInParts` takes such a part as empty. */
export const emptyTranscriptCode = 'TRANSCRIPT_EMPTY';
export const emptyTranscriptError = () =>
  Object.assign(codedError(emptyTranscriptCode, '没有识别到人声，请确认音频里有人说话且没有静音'), {
    // The service itself has found no speech, so no answer was lost.
    cause: new TaskFailedError(),
  });

/** Joins the parts' segments, with their times on the clock of the whole audio. */
export const mergePartSegments = (parts: { offsetSec: number; segments: TranscriptSegment[] }[]) =>
  parts.flatMap(({ offsetSec, segments }) =>
    segments.map(({ text, start, end }) => ({ text, start: start + offsetSec, end: end + offsetSec })),
  );

const srtTime = (seconds: number) =>
  new Date(Math.round(Math.max(0, seconds) * 1000)).toISOString().slice(11, 23).replace('.', ',');

export const buildSrt = (segments: TranscriptSegment[]) =>
  segments
    .map(({ text, start, end }, at) => `${at + 1}\n${srtTime(start)} --> ${srtTime(end)}\n${text}\n\n`)
    .join('');
