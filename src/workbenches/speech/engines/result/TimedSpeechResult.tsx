/*
 * Puts the word times of a run's last result under the shared result panel, and exports them as
 * SRT or VTT subtitles named after the sound.
 */
import { titleOfSound } from '../../history/speechTitle';
import { WordTimestampsPanel } from '../../script/subtitles/WordTimestampsPanel';
import { exportSubtitles, type SubtitleFormat } from '../../script/subtitles/wordCues';
import { type SpeechRun, useSpeechRun } from '../../stores/speechRun';
import { SpeechResultPanel } from './SpeechResultPanel';
import type { TimedSpeech } from './timedSpeech';

/** The last sound, and when each of its words is heard. */
export function TimedSpeechResult({ run, onRetry }: { run: SpeechRun<TimedSpeech>; onRetry(): void }) {
  const { result } = useSpeechRun(run);
  const timestamps = result?.timestamps;
  // The panel shows its children only while there is a result, so a click finds an address here;
  // the fallback satisfies the type.
  const download = (format: SubtitleFormat) =>
    exportSubtitles(timestamps, format, titleOfSound(result?.audioUrl ?? ''));
  return (
    <SpeechResultPanel run={run} onRetry={onRetry}>
      <WordTimestampsPanel
        timestampData={timestamps}
        onExportSRT={() => download('srt')}
        onExportVTT={() => download('vtt')}
      />
    </SpeechResultPanel>
  );
}
