import { toast } from '@/kit/dialogs/toast';
import type { WordTimestamps } from '../../script/subtitles/wordCues';
import type { SpeechDocument } from '../../stores/speechDocument';
import type { SpeechResult, SpeechRun } from '../../stores/speechRun';
import type { ApplyHistory } from '../engineChoice';

/** A speech of which it may be known when each word is heard. */
export interface TimedSpeech extends SpeechResult {
  timestamps?: WordTimestamps;
}

interface SpeakingPage<Doc extends object> {
  document: Pick<SpeechDocument<Doc>, 'step' | 'change'>;
  run: SpeechRun<TimedSpeech>;
  generate(): unknown;
}

/** Brings back what a speech of the history was made of, with its sound, or makes it again. False while that can't be. */
export function bringBack<Doc extends object>(
  { audioUrl, config, autoGenerate }: Parameters<ApplyHistory>[0],
  { document, run, generate }: SpeakingPage<Doc>,
  madeOf: Parameters<SpeechDocument<Doc>['change']>[0],
): boolean {
  if (autoGenerate && run.read().isGenerating) {
    toast.info('当前正在生成，稍后再试');
    return false;
  }
  document.step('载入历史', () => document.change(madeOf));
  const timestamps = config?.timestamps as WordTimestamps | undefined;
  if (autoGenerate) void generate();
  else run.show(audioUrl ? { audioUrl, timestamps } : null);
  return true;
}
