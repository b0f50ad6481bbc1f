import { Checkbox } from '@/kit/controls/Checkbox';
import { Slider } from '@/kit/controls/Slider';
import { toast } from '@/kit/dialogs/toast';
import { usePanelTracking } from '@/platform/telemetry/usePanelTracking';
import { GenerativeCard } from '../panel/GenerativeCard';
import { orderRun } from '../panel/orderRun';
import type { ToolProps } from '../panel/records';
import { useToolDraft } from '../panel/useToolDraft';
import { AngleStage } from './AngleStage';
import { angleRanges, buildMultiAnglePrompt, clampAngle, defaultMultiAngle, shotNameOf } from './multiAngle';

const degrees = (value: number) => `${value}°`;

const sliders = [
  { name: 'rotation', label: '旋转', format: degrees },
  { name: 'tilt', label: '倾斜', format: degrees },
  { name: 'zoom', label: '缩放', format: String },
] as const;

export function MultiAngleTool({ nodeId, preview }: ToolProps) {
  usePanelTracking('tool.multi-angle');
  const draft = useToolDraft({
    nodeId,
    tool: 'multiAngle',
    defaults: defaultMultiAngle,
    buildPrompt: buildMultiAnglePrompt,
  });

  const { params, setParams } = draft;

  return (
    <GenerativeCard
      title="多角度"
      draft={draft}
      preview={preview}
      stage={<AngleStage draft={draft} image={preview} />}
      onRun={order => {
        const isOrdered = orderRun('orvex_multi_angle_request', { nodeId, ...order, extraImages: [] });
        if (isOrdered) toast.success('多角度任务已提交');
      }}
    >
      <h4>机位 · 景别：{shotNameOf(params.zoom)}</h4>
      {sliders.map(({ name, label, format }) => (
        <Slider
          key={name}
          label={label}
          numberLabel={`${label} 数值`}
          value={params[name]}
          {...angleRanges[name]}
          step={1}
          format={format}
          onChange={value => setParams({ [name]: clampAngle(name, value) })}
        />
      ))}
      <Checkbox
        label="广角镜头"
        checked={params.wideAngle}
        onChange={wideAngle => setParams({ wideAngle })}
      />
    </GenerativeCard>
  );
}
