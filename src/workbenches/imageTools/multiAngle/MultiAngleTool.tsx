import { Checkbox } from '@/kit/controls/Checkbox';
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
  const channel = useChannel();
  const { params, prompt, isCustomPrompt, setParams, setPrompt, reset } = useToolDraft({
    nodeId,
    tool: 'multiAngle',
    defaults: defaultMultiAngle,
    buildPrompt: buildMultiAnglePrompt,
  });

  function run() {
    if (!channel.modelId) return;
    const request = { nodeId, prompt: prompt.trim(), modelId: channel.modelId, extraImages: [] };
    if (orderRun('orvex_multi_angle_request', request)) toast.success('多角度任务已提交');
  }
  return (
    <GenerativeCard
      title="多角度"
      channel={channel}
      preview={preview}
      imageCount={1}
      canRun={Boolean(preview && prompt.trim())}
      onRun={run}
    >
      <AngleStage
        angle={params}
        image={preview}
        onTurn={(rotation, tilt) =>
          setParams({ rotation: clampAngle('rotation', rotation), tilt: clampAngle('tilt', tilt) })
        }
        onReset={() => reset()}
      />
      <div className={panel.settings}>
        <h4>机位 · {shotNameOf(params.zoom)}</h4>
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
        <PromptBox
          name="多角度提示词"
          prompt={prompt}
          onChange={setPrompt}
          onReset={isCustomPrompt ? () => reset(params) : undefined}
        />
      </div>
    </GenerativeCard>
  );
}
