import { Slider } from '@/kit/controls/Slider';
import { multiplierScale, offsetRange, type VolumeKind, volumeScales } from './offsets';
import type { SpeechBaseParams } from './presets';

const volumeHelp = {
  ssml: '音量偏移：−10~10，默认 0（映射 SSML 音量 0~100，默认 50）',
  loudness: '音量偏移：−10~10，默认 0（映射真实响度 0~100，默认 60）',
};

interface SpeechSlidersProps extends SpeechBaseParams {
  /** Which scale the volume has. */
  volumeKind: VolumeKind;
  disabled?: boolean;
  /** Called with the one value that has changed. */
  onChange(change: Partial<SpeechBaseParams>): void;
}

/** How fast, how high and how loud, as offsets from the usual. */
export function SpeechSliders({ volumeKind, disabled, onChange, ...values }: SpeechSlidersProps) {
  const multiplierHelp = (word: string) => `${word}偏移：−10~10，默认 0（映射真实倍率 0.5~2.0，默认 1.0）`;
  const sliders = [
    { key: 'rate', label: '语速', scale: multiplierScale, help: multiplierHelp('语速') },
    { key: 'pitch', label: '语调', scale: multiplierScale, help: multiplierHelp('语调') },
    { key: 'volume', label: '音量', scale: volumeScales[volumeKind], help: volumeHelp[volumeKind] },
  ] as const;
  return sliders.map(({ key, label, scale, help }) => (
    <Slider
      key={key}
      {...offsetRange}
      label={label}
      help={help}
      disabled={disabled}
      value={scale.toOffset(values[key])}
      onChange={offset => onChange({ [key]: scale.toValue(offset) })}
    />
  ));
}
