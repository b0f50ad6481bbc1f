/*
 * Draws one slider for each of the three rates of a seed-audio speech from a table of labels and
 * ranges, and reports a moved slider as a change of that rate alone, such as `{ pitchRate: 3 }`.
 */
import { Slider } from '@/kit/controls/Slider';
import type { SeedAudioSettings } from './records';

const unchanged = '0 表示不调整';
const sliders = [
  { key: 'pitchRate', label: '音调', min: -12, max: 12, help: '取值范围 -12 ~ 12，0 表示默认语调' },
  { key: 'speechRate', label: '语速', min: -50, max: 100, help: `取值范围 -50 ~ 100，${unchanged}` },
  { key: 'loudnessRate', label: '音量', min: -50, max: 100, help: `取值范围 -50 ~ 100，${unchanged}` },
] as const;

type SeedRates = Pick<SeedAudioSettings, 'pitchRate' | 'speechRate' | 'loudnessRate'>;

interface SeedSlidersProps {
  rates: SeedRates;
  onChange(change: Partial<SeedRates>): void;
}

/**
 * `key` is taken out of the spread since it serves three ends: React's key, the rate to read and
 * the rate to change.
 */
export const SeedSliders = ({ rates, onChange }: SeedSlidersProps) =>
  sliders.map(({ key, ...slider }) => (
    <Slider
      key={key}
      {...slider}
      step={1}
      value={rates[key]}
      onChange={value => onChange({ [key]: value })}
    />
  ));
