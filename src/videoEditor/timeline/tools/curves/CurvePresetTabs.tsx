/*
 * Shows the built-in and the saved curve presets as tiles in two tabs. Choosing a tile only
 * reports its value to the parent, which applies it, whereas saving and deleting go straight to
 * the shared preset store, whose change renders the saved tab again. Without a current curve the
 * tiles and the save button are disabled, but saved presets can still be deleted.
 */
import { ChevronDown, Plus, X } from 'lucide-react';
import { useState } from 'react';
import { IconButton } from '@/kit/controls/IconButton';
import { type CubicBezier, cubicAt } from '../../../animation/bezier';
import { EditorTabs } from '../../../ui/EditorTabs';
import {
  CURVE_PRESETS,
  type CurvePreset,
  deleteCurvePreset,
  findMatchingPreset,
  saveCurvePreset,
  useSavedCurvePresets,
} from './curvePresets';
import styles from './curves.module.css';

const PREVIEW_STEPS = 24;

function CurvePresetPreview({ value: [x1, y1, x2, y2] }: { value: CubicBezier }) {
  // Samples the curve at 25 values of t, both ends included. The unit square maps to x from 12 to
  // 52 and y from 29 up to 7, so the line runs from 12,29 to 52,7, with room left above and below
  // for curves that overshoot.
  const points = Array.from({ length: PREVIEW_STEPS + 1 }, (_, step) => {
    const t = step / PREVIEW_STEPS;
    return `${12 + 40 * cubicAt([0, x1, x2, 1], t)},${29 - 22 * cubicAt([0, y1, y2, 1], t)}`;
  });
  return (
    <svg aria-hidden viewBox="0 0 64 36" className={styles.thumb}>
      <title>曲线预设预览</title>
      <polyline points={points.join(' ')} />
    </svg>
  );
}

interface CurvePresetTabsProps {
  /** The selected segment's curve, if there is one. */
  value: CubicBezier | undefined;
  onChoose: (value: CubicBezier) => void;
  isExpanded: boolean;
  onExpand: () => void;
}

export function CurvePresetTabs({ value, onChoose, isExpanded, onExpand }: CurvePresetTabsProps) {
  const [tab, setTab] = useState<'builtIn' | 'saved'>('builtIn');
  const saved = useSavedCurvePresets(state => state.presets);
  // Built-in presets come first, so a saved copy of one leaves the built-in tile marked. The tiles
  // compare by identity with this single result, so no two of them are pressed at once.
  const active = value && findMatchingPreset([...CURVE_PRESETS, ...saved], value);

  const tile = (preset: CurvePreset) => (
    <button
      key={preset.id}
      type="button"
      aria-pressed={preset === active}
      disabled={!value}
      className={styles.tile}
      onClick={() => onChoose(preset.value)}
    >
      <CurvePresetPreview value={preset.value} />
      {preset.label}
    </button>
  );

  // The attribute is dropped when expanded: React would write false out as data-clipped="false",
  // which a selector on the bare attribute still matches.
  const builtInGrid = (
    <div className={styles.grid} data-clipped={!isExpanded || undefined}>
      {CURVE_PRESETS.map(tile)}
      {!isExpanded && (
        <div className={styles.fade}>
          <IconButton size="sm" label="展开全部预设" onClick={onExpand}>
            <ChevronDown />
          </IconButton>
        </div>
      )}
    </div>
  );

  // The delete button sits beside the tile and not inside it, because HTML doesn't allow a button
  // within a button. This also keeps a delete click from choosing the preset.
  const savedGrid = (
    <div className={styles.grid}>
      {saved.map(preset => (
        <div key={preset.id} className={styles.saved}>
          {tile(preset)}
          <button
            type="button"
            aria-label={`删除${preset.label}`}
            className={styles.remove}
            onClick={() => deleteCurvePreset(preset)}
          >
            <X size={10} />
          </button>
        </div>
      ))}
      <button
        type="button"
        disabled={!value}
        className={styles.tile}
        onClick={() => value && saveCurvePreset({ value })}
      >
        <span className={styles.add}>
          <Plus size={14} />
        </span>
        保存
      </button>
    </div>
  );

  return (
    <EditorTabs
      variant="underline"
      value={tab}
      onChange={setTab}
      tabs={[
        { value: 'builtIn', label: '预设', content: builtInGrid },
        { value: 'saved', label: '已保存', content: savedGrid },
      ]}
    />
  );
}
