import type { TtsHistoryConfig } from '../../records';
import type { WordTimestamps } from '../../script/subtitles/wordCues';
import type { SpeechResult } from '../../stores/speechRun';

/** A speech of which it may be known when each word is heard. */
export interface TimedSpeech extends SpeechResult {
  timestamps?: WordTimestamps;
}

/** The speech as far as the history knows it. */
export const timedSpeechOf = (
  audioUrl: string | undefined,
  config: TtsHistoryConfig | undefined,
): TimedSpeech | null =>
  audioUrl ? { audioUrl, timestamps: config?.timestamps as WordTimestamps | undefined } : null;
