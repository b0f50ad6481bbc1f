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
import { PromptBox } from '../panel/PromptBox';
import panel from '../panel/panel.module.css';
import type { ToolProps } from '../panel/records';
import { useChannel } from '../panel/useChannel';
import { useToolDraft } from '../panel/useToolDraft';
import { LightStage } from './LightStage';
import {
  buildLightingPrompt,
  clampToStage,
  colorTempBounds,
  defaultLighting,
  directionAt,
  lightDirections,
  normalizeLighting,
} from './lighting';
import styles from './lighting.module.css';

const rimHint = '在主体边缘增加轮廓高光，可在光台上拖动光点调整方位';

const percent = (value: number) => `${value}%`;
const kelvin = (value: number) => `${value}K`;

export function LightingTool({ nodeId, preview }: ToolProps) {
  usePanelTracking('tool.relight');
  const channel = useChannel();
  const { params, prompt, isCustomPrompt, setParams, setPrompt, reset } = useToolDraft({
    nodeId,
    tool: 'lighting',
    defaults: defaultLighting,
    buildPrompt: buildLightingPrompt,
  });
  const light = normalizeLighting(params);
  const { viewMode, customColor } = light;

  function run() {
    if (!channel.modelId) return;
    const request = { nodeId, prompt: prompt.trim(), modelId: channel.modelId, extraImages: [] };
    if (orderRun('orvex_relight_request', request)) toast.success('打光任务已提交');
  }
  const atDirection = { lightX: undefined, lightY: undefined };
  return (
    <GenerativeCard
      title="打光"
      channel={channel}
      preview={preview}
      imageCount={1}
      canRun={Boolean(preview && prompt.trim())}
      onRun={run}
    >
      {preview ? (
        <LightStage
          light={light}
          image={preview}
          // The two views show the same direction at different places.
          onView={view => setParams({ viewMode: view, ...atDirection })}
          onLight={place => {
            const { x, y } = clampToStage(place);
            setParams({ lightX: x, lightY: y, direction: directionAt({ x, y }, viewMode) });
          }}
          onRim={place => {
            const { x, y } = clampToStage(place);
            setParams({ rimX: x, rimY: y });
          }}
          onReset={() => reset({ ...defaultLighting, viewMode })}
        />
      ) : (
        <div className={panel.stage} />
      )}
      <div className={panel.settings}>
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
            <Checkbox
              label="轮廓光"
              checked={light.rimLight}
              onChange={rimLight => setParams({ rimLight })}
            />
          </span>
          <Checkbox
            label="智能模式"
            checked={light.smartMode}
            onChange={smartMode => setParams({ smartMode })}
          />
        </div>
        <PromptBox
          name="打光提示词"
          prompt={prompt}
          onChange={setPrompt}
          onReset={isCustomPrompt ? () => reset(params) : undefined}
        />
      </div>
    </GenerativeCard>
  );
}
