import { useMemo } from 'react';
import { useEditor } from '../../core/hooks/useEditor';
import { usePlayheadTime } from '../../core/hooks/usePlayheadTime';
import type { FrameRate } from '../../model/frames';
import { formatTimecode } from '../../model/timecode';
import { computeTracksDuration } from '../../model/tracks';
import { TimecodeField } from './TimecodeField';
import styles from './toolbar.module.css';

export function PreviewTimeDisplay({ fps }: { fps: FrameRate }) {
  const { playback } = useEditor();
  const time = usePlayheadTime();
  const tracks = useEditor(({ timeline }) => timeline.getTracks());
  const duration = useMemo(() => (tracks ? computeTracksDuration(tracks) : 0), [tracks]);
  return (
    <div className={styles.time}>
      <TimecodeField
        time={time}
        duration={duration}
        fps={fps}
        onTimeChange={change => playback.seek(change)}
      />
      <span className={styles.duration}>/ {formatTimecode({ time: duration, rate: fps })}</span>
    </div>
  );
}
