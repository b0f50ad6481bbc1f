import { Plus, X } from 'lucide-react';
import { classNames } from '@/kit/classNames';
import { ColorField } from '@/kit/color/ColorField';
import { Button } from '@/kit/controls/Button';
import { Checkbox } from '@/kit/controls/Checkbox';
import { Chip } from '@/kit/controls/Chip';
import { IconButton } from '@/kit/controls/IconButton';
import { Slider } from '@/kit/controls/Slider';
import { toast } from '@/kit/dialogs/toast';
import { usePanelTracking } from '@/platform/telemetry/usePanelTracking';
import { GenerativeCard } from '../panel/GenerativeCard';
import { orderRun } from '../panel/orderRun';
import panel from '../panel/panel.module.css';
import type { ToolProps } from '../panel/records';
import { useToolDraft } from '../panel/useToolDraft';
import { LightStage } from './LightStage';
import {
  atDirection,
  buildLightingPrompt,
  colorTempBounds,
  defaultLighting,
  lightDirections,
  normalizeLighting,
} from './lighting';
import styles from './lighting.module.css';

const rimHint = '在主体边缘增加轮廓高光，可在光台上拖动光点调整方位';

const percent = (value: number) => `${value}%`;
const kelvin = (value: number) => `${value}K`;

export function LightingTool({ nodeId, preview }: ToolProps) {
  usePanelTracking('tool.relight');
  const draft = useToolDraft({
    nodeId,
    tool: 'lighting',
    defaults: defaultLighting,
    buildPrompt: buildLightingPrompt,
  });
  const { setParams } = draft;
  const light = normalizeLighting(draft.params);
  const { customColor } = light;
  return (
    <GenerativeCard
      title="打光"
      draft={draft}
      preview={preview}
      stage={preview ? <LightStage draft={draft} image={preview} /> : <div className={panel.stage} />}
      onRun={order => {
        const isOrdered = orderRun('orvex_relight_request', { nodeId, ...order, extraImages: [] });
        if (isOrdered) toast.success('打光任务已提交');
      }}
    >
      <h4>主光源</h4>
      <div className={panel.row}>
        {lightDirections.map(({ id, label }) => (
          <Chip
            key={id}
            selected={id === light.direction}
            onSelect={() => setParams({ direction: id, ...atDirection })}
          >
            {label}
          </Chip>
        ))}
      </div>
      <h4>全局</h4>
      <Slider
        label="亮度"
        numberLabel="亮度数值"
        value={light.brightness}
        min={0}
        max={100}
        step={1}
        format={percent}
        onChange={brightness => setParams({ brightness })}
      />
      <Slider
        label="色温"
        numberLabel="色温数值"
        value={light.colorTemp}
        {...colorTempBounds}
        step={100}
        format={kelvin}
        disabled={customColor !== undefined}
        onChange={colorTemp => setParams({ colorTemp })}
      />
      <div className={classNames(panel.row, panel.choices)}>
        {customColor ? (
          <>
            <ColorField
              aria-label="自定义光色"
              className={styles.color}
              opaque
              // The picker opens beside the stage, on which the colour is visible.
              side="right"
              value={customColor.slice(1).toUpperCase()}
              onChange={digits => setParams({ customColor: `#${digits.slice(0, 6).toLowerCase()}` })}
            />
            <IconButton
              label="清除"
              title="清除自定义色"
              size="sm"
              onClick={() => setParams({ customColor: undefined })}
            >
              <X size={12} />
            </IconButton>
          </>
        ) : (
          <Button
            variant="ghost"
            size="sm"
            iconLeft={<Plus />}
            onClick={() => setParams({ customColor: '#ffd6a8' })}
          >
            自定义色
          </Button>
        )}
        <span title={rimHint}>
          <Checkbox label="轮廓光" checked={light.rimLight} onChange={rimLight => setParams({ rimLight })} />
        </span>
        <Checkbox
          label="智能模式"
          checked={light.smartMode}
          onChange={smartMode => setParams({ smartMode })}
        />
      </div>
    </GenerativeCard>
  );
}
