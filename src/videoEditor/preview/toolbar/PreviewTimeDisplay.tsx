/*
 * Shows the playhead's time in an editable field beside the film's length. The two durations serve
 * different ends: the timeline's total is the limit to which TimecodeField cuts an entered time,
 * while the film's is the one displayed. A committed time goes to playback.seek.
 */
import { useEditor } from '../../core/hooks/useEditor';
import { usePlayheadTime } from '../../core/hooks/usePlayheadTime';
import type { FrameRate } from '../../model/frames';
import { formatTimecode } from '../../model/timecode';
import { TimecodeField } from './TimecodeField';
import styles from './toolbar.module.css';

export function PreviewTimeDisplay({ fps }: { fps: FrameRate }) {
  const { playback } = useEditor();
  const time = usePlayheadTime();
  const timelineDuration = useEditor(({ timeline }) => timeline.getTotalDuration());
  const filmDuration = useEditor(({ timeline }) => timeline.getFilmDuration());
  return (
    <div className={styles.time}>
      <TimecodeField
        time={time}
        duration={timelineDuration}
        fps={fps}
        onTimeChange={change => playback.seek(change)}
      />
      <span className={styles.duration}>/ {formatTimecode({ time: filmDuration, rate: fps })}</span>
    </div>
  );
}
