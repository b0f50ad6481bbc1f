import { numberOr, recordsIn, textOf } from '../../model/values';
import type { Fields, VoiceSegment } from '../../records';
import { comparable } from '../../writing/captions/captionTexts';

const types = new Set(['dialogue', 'narration', 'singing', 'unknown']);
const roles = new Set(['foreground', 'background_singing', 'unknown']);

export const isKnownType = (type: unknown): boolean => types.has(textOf(type));
export const isKnownRole = (role: unknown): boolean => roles.has(textOf(role));

/** The overlap, as a share of the shorter segment, from which two segments with the same words count as one. */
const sameShare = 0.65;

function isSame(one: VoiceSegment, other: VoiceSegment): boolean {
  const text = comparable(one.text);
  if (text === '' || text !== comparable(other.text)) return false;
  if (one.speaker !== other.speaker || one.type !== other.type || one.source_role !== other.source_role) {
    return false;
  }
  const overlap = Math.min(one.end_ms, other.end_ms) - Math.max(one.start_ms, other.start_ms);
  const shorter = Math.min(one.end_ms - one.start_ms, other.end_ms - other.start_ms);
  return overlap >= sameShare * shorter;
}

function readSegment(given: Fields, durationMs: number): VoiceSegment | undefined {
  const [start, end] = [numberOr(given.start_ms, Number.NaN), numberOr(given.end_ms, Number.NaN)];
  const text = textOf(given.text);
  if (!text || !(start >= 0 && start < durationMs && end > start)) return undefined;
  const isBackground = given.source_role === 'background_singing';
  const type = isBackground ? 'singing' : isKnownType(given.type) ? textOf(given.type) : 'unknown';
  const evidence = textOf(given.evidence);
  return {
    type,
    source_role: textOf(given.source_role) || (type === 'singing' ? 'unknown' : 'foreground'),
    text,
    start_ms: start,
    end_ms: Math.min(end, durationMs),
    speaker: textOf(given.speaker),
    voice_gender: textOf(given.voice_gender),
    tone: textOf(given.tone),
    speech_rate: textOf(given.speech_rate),
    ...(evidence && { evidence }),
  };
}

/** The segments that a model heard, in order of time, without repetitions and impossible ones. */
export function normalizeVoiceSegments(list: unknown, durationMs: number): VoiceSegment[] {
  const kept: VoiceSegment[] = [];
  for (const given of recordsIn(list)) {
    const segment = readSegment(given, durationMs);
    if (segment && !kept.some(other => isSame(segment, other))) kept.push(segment);
  }
  return kept.sort((one, other) => one.start_ms - other.start_ms || one.end_ms - other.end_ms);
}
