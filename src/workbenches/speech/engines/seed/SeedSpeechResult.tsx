/*
 * Shows a seed speech's last sound in the shared result panel, with its word times below and their
 * export as SRT or VTT.
 */
import { WordTimestampsPanel } from '../../script/subtitles/WordTimestampsPanel';
import { exportSubtitles } from '../../script/subtitles/wordCues';
import { type SpeechRun, useSpeechRun } from '../../stores/speechRun';
import { SpeechResultPanel } from '../result/SpeechResultPanel';
import type { SeedSpeech } from './records';

/** The last sound, and when each of its words is heard. */
export function SeedSpeechResult({ run, onRetry }: { run: SpeechRun<SeedSpeech>; onRetry(): void }) {
  // Undefined until there is a result, and also for a result made without subtitles. The exports
  // pass no file name.
  const timestamps = useSpeechRun(run).result?.timestamps;
  return (
    <SpeechResultPanel run={run} onRetry={onRetry}>
      <WordTimestampsPanel
        timestampData={timestamps}
        onExportSRT={() => exportSubtitles(timestamps, 'srt')}
        onExportVTT={() => exportSubtitles(timestamps, 'vtt')}
      />
    </SpeechResultPanel>
  );
}
