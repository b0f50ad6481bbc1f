/*
 * Edits where the sound is cut and inserted and how loud both tracks are. The popover keeps no
 * values: each control shows `settings` and sends a patch of one field to `onSettingsChange`.
 * Until both the audio and its settings are there, it shows only hints.
 */
import { Slider } from '@/kit/controls/Slider';
import type { LipSyncSettings } from '@/models/contract/generationParams';
import { Field, Note, ParamsPanel } from '../controls/fields';
import styles from '../controls/fields.module.css';
import { NumberInput } from '../controls/NumberInput';
import { holdTime, type LipSyncAudio, type TimeField } from './rules';

interface LipSyncParamsProps {
  audioData: LipSyncAudio | undefined;
  settings: LipSyncSettings | undefined;
  onSettingsChange(patch: Partial<LipSyncSettings>): void;
}

const heading = '参数设置 · 对口型';

/**
 * One decimal hides floating-point noise from steps of 0.1, such as 0.30000000000000004.
 */
const volume = { min: 0, max: 2, step: 0.1, format: (value: number) => value.toFixed(1) };

export function LipSyncParamsPopover({ audioData, settings, onSettingsChange }: LipSyncParamsProps) {
  if (!audioData || !settings) {
    return (
      <ParamsPanel heading={heading}>
        <Note tone="warn">请先选择画布音频</Note>
        <Note>选择画布音频后可调整裁剪起止、插入位置与音量。</Note>
      </ParamsPanel>
    );
  }
  const { name, duration } = audioData;
  // Settings are in milliseconds and inputs in seconds, so 2500 shows as 2.5. `holdTime` converts
  // back and clamps: with 10 seconds of audio, a start typed as 9 becomes 8000, since at least 2
  // seconds must remain. Text that is no number counts as 0, which for the end is raised to 2000.
  const time = (field: TimeField, label: string, max?: number) => (
    <Field label={label}>
      <NumberInput
        aria-label={label}
        min={0}
        max={max}
        step={0.1}
        value={settings[field] / 1000}
        onCommit={text => onSettingsChange({ [field]: holdTime(field, Number(text) || 0, duration) })}
      />
    </Field>
  );
  return (
    <ParamsPanel heading={heading}>
      <Note>
        {name || '未命名音频'} · {duration.toFixed(1)}s
      </Note>
      <div className={styles.columns}>
        {time('soundStartTime', '裁剪开始', duration)}
        {time('soundEndTime', '裁剪结束', duration)}
        {time('soundInsertTime', '插入时间')}
      </div>
      <Slider
        label="音频音量"
        help="1.0 为原始音量"
        {...volume}
        value={settings.soundVolume}
        onChange={soundVolume => onSettingsChange({ soundVolume })}
      />
      <Slider
        label="原视频音量"
        {...volume}
        value={settings.originalAudioVolume}
        onChange={originalAudioVolume => onSettingsChange({ originalAudioVolume })}
      />
    </ParamsPanel>
  );
}
