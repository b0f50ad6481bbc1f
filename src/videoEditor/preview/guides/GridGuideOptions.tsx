/*
 * Lets the user set how many rows and columns the grid guide has. Both fields read their count
 * from the preview settings store and write it back clamped, while the raw text being typed stays
 * in the field's own state until it loses focus.
 */
import { Columns3, Rows3 } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { NumberField } from '@/kit/number/NumberField';
import { usePreviewSettingsStore } from '../previewSettingsStore';
import styles from './guides.module.css';
import { clampGridCount, DEFAULT_GRID_CONFIG, GRID_MAX, GRID_MIN, type GridConfig } from './records';

function GridCountField({ axis, label, icon }: { axis: keyof GridConfig; label: string; icon: ReactNode }) {
  const count = usePreviewSettingsStore(state => state.gridConfig[axis]);
  const setGridConfig = usePreviewSettingsStore(state => state.setGridConfig);
  // Kept apart from the count, or the field could never be emptied to type another one.
  const [typed, setTyped] = useState<string | null>(null);
  const store = (value: number) => {
    // Text that holds no number, such as an emptied field, leaves the stored count alone. Typing
    // 30 stores 24 at once, while the field goes on showing 30 until blur.
    if (!Number.isNaN(value)) setGridConfig({ [axis]: clampGridCount(value) });
  };
  return (
    <NumberField
      aria-label={label}
      icon={icon}
      value={typed ?? count}
      min={GRID_MIN}
      max={GRID_MAX}
      allowExpressions={false}
      isDefault={count === DEFAULT_GRID_CONFIG[axis]}
      onReset={() => store(DEFAULT_GRID_CONFIG[axis])}
      onScrub={store}
      onChange={({ target }) => {
        setTyped(target.value);
        store(Number.parseInt(target.value, 10));
      }}
      onBlur={() => setTyped(null)}
    />
  );
}

export function GridGuideOptions() {
  return (
    <div className={styles.options}>
      <GridCountField axis="rows" label="行数" icon={<Rows3 size={14} />} />
      <GridCountField axis="cols" label="列数" icon={<Columns3 size={14} />} />
    </div>
  );
}
