import { ratioFields } from '@/generation/catalogue/settings/valuePickers';
import type { ConfigProps } from '../records';
import styles from './picker.module.css';
import { ratioGlyphSize, sortRatios } from './ratios';
import { SegmentedPicker } from './SegmentedPicker';

export function RatioGlyph({ value }: { value: string }) {
  return (
    <span className={styles.glyph} data-auto={value === 'auto' || undefined} aria-hidden>
      <i style={ratioGlyphSize(value)} />
    </span>
  );
}

const ratioOption = (value: string, label = ratioFields(value).aspectRatio) => ({
  value,
  label,
  glyph: <RatioGlyph value={value} />,
});

interface RatioPickerProps extends ConfigProps {
  ratios: readonly string[];
  disabled?: boolean;
  title?: string;
}

export function RatioPicker({ ratios, config, setConfig, ...picker }: RatioPickerProps) {
  return (
    <SegmentedPicker
      {...picker}
      label="比例"
      minCellWidth={48}
      value={config.aspectRatioValue}
      options={sortRatios(ratios).map(ratio => ratioOption(ratio))}
      onChange={ratio => setConfig(ratioFields(ratio))}
    />
  );
}

/** The result takes the shape of its picture. */
export const LockedRatio = () => (
  <SegmentedPicker label="比例" value="auto" options={[ratioOption('auto', '自适应')]} disabled />
);
