/*
 * Draws one bar per output channel and puts the loudest level into the label. While playback runs,
 * the levels are polled from the audio side and kept in state.
 */
import { useEffect, useState } from 'react';
import { useEditor } from '../../core/hooks/useEditor';
import { amplitudeToDb, amplitudeToMeterFraction } from '../../model/sound';
import { everyFrame } from '../everyFrame';
import styles from './toolbar.module.css';

const SILENCE: readonly number[] = [0, 0];

export function OutputLevelMeter() {
  const { audio } = useEditor();
  const isPlaying = useEditor(({ playback }) => playback.getIsPlaying());
  const [levels, setLevels] = useState(SILENCE);

  useEffect(() => {
    // What everyFrame returns becomes the effect's cleanup, run when playback stops or the meter
    // unmounts.
    if (isPlaying) return everyFrame(() => setLevels(audio.getOutputLevels()));
    // Otherwise the last polled levels would stay on the bars after a stop.
    setLevels(SILENCE);
  }, [audio, isPlaying]);

  // Silence gives a peak of 0, which has no finite dB value, hence the text without a number.
  const peak = Math.max(...levels);
  const label =
    peak > 0 ? `输出电平 ${amplitudeToDb({ amplitude: peak }).toFixed(1)} dBFS` : '输出电平（播放时显示）';
  return (
    <span
      role="img"
      aria-label={label}
      title={label}
      className={styles.meter}
      data-idle={!isPlaying || undefined}
    >
      {levels.map((outputAmplitude, channel) => (
        <span key={channel} className={styles.channel}>
          <span
            data-clipping={outputAmplitude >= 1}
            style={{ scale: `1 ${amplitudeToMeterFraction(outputAmplitude)}` }}
          />
        </span>
      ))}
    </span>
  );
}
