import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { Slider } from '@/kit/controls/Slider';
import { type AdjustParams, clampAdjustValue, hasAdjustments } from '@/storage/media/output/grading';
import type { Layer } from '../../stack/records';
import styles from './workbench.module.css';

type AdjustKey = keyof AdjustParams;

/** The sliders. Only adjustments that a layer's CSS filter can show. */
const tabs: Record<string, { label: string; sliders: readonly (readonly [AdjustKey, string])[] }> = {
  light: {
    label: '光线',
    sliders: [
      ['light', '亮度'],
      ['exposure', '曝光'],
      ['contrast', '对比度'],
    ],
  },
  tone: {
    label: '明暗',
    sliders: [
      ['highlights', '高光'],
      ['shadows', '阴影'],
    ],
  },
  color: {
    label: '色彩',
    sliders: [
      ['vibrance', '鲜艳度'],
      ['saturation', '饱和度'],
      ['temperature', '色温'],
      ['tint', '色调'],
    ],
  },
  detail: {
    label: '质感',
    sliders: [
      ['clarity', '清晰度'],
      ['sharpen', '锐化'],
      ['glow', '辉光'],
    ],
  },
};

const options = Object.entries(tabs).map(([value, { label }]) => ({ value, label }));

interface LayerAdjustPanelProps {
  layer: Layer;
  /** Called also while a slider is dragged. `undefined` removes all adjustments. */
  onChange(adjustments: Layer['adjustments']): void;
  onCommit(): void;
}

export function LayerAdjustPanel({ layer, onChange, onCommit }: LayerAdjustPanelProps) {
  const [tab, setTab] = useState('light');
  const { adjustments = {} } = layer;
  return (
    <section className={`cx-stack ${styles.section}`} aria-label="调色">
      <header>
        <h3 className="cx-cut cx-title">调色</h3>
        {hasAdjustments(adjustments) && (
          <Button
            size="sm"
            variant="ghost"
            onClick={() => {
              onChange(undefined);
              onCommit();
            }}
          >
            重置
          </Button>
        )}
      </header>
      <SegmentedControl size="sm" aria-label="调色分组" value={tab} options={options} onChange={setTab} />
      {tabs[tab]?.sliders.map(([key, label]) => (
        <Slider
          key={key}
          label={label}
          min={-100}
          max={100}
          step={1}
          value={clampAdjustValue(adjustments[key])}
          onChange={value => onChange({ ...adjustments, [key]: clampAdjustValue(value) })}
          onCommit={onCommit}
        />
      ))}
    </section>
  );
}
