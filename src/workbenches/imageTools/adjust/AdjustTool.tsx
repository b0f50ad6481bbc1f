import { Wand2 } from 'lucide-react';
import { type CSSProperties, useState } from 'react';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { closeNodeTool, nodeToolOn } from '@/canvas/nodes/tools/nodeTool';
import { handleImageAdjustResult } from '@/canvas/view/results/editedPictures';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { Slider } from '@/kit/controls/Slider';
import { toast } from '@/kit/dialogs/toast';
import { usePanelTracking } from '@/platform/telemetry/usePanelTracking';
import {
  type AdjustParams,
  clampAdjustValue,
  gradingToCssFilter,
  hasAdjustments,
  neutralAdjustParams,
} from '@/storage/media/output/grading';
import panel from '../panel/panel.module.css';
import type { ToolProps } from '../panel/records';
import { ToolCard } from '../panel/ToolCard';
import { useToolDraft } from '../panel/useToolDraft';
import styles from './adjust.module.css';
import { gradePicture } from './gradePicture';

type Sliders = readonly (readonly [key: keyof AdjustParams, label: string])[];

const groups: Record<string, Sliders> = {
  光线: [
    ['light', '亮度'],
    ['exposure', '曝光'],
    ['contrast', '对比度'],
    ['highlights', '高光'],
    ['shadows', '阴影'],
  ],
  色彩: [
    ['vibrance', '鲜艳度'],
    ['saturation', '饱和度'],
    ['temperature', '色温'],
    ['tint', '色调'],
  ],
  质感: [
    ['clarity', '清晰度'],
    ['sharpen', '锐化'],
    ['softLight', '柔光'],
    ['glow', '辉光'],
    ['vignette', '暗角'],
  ],
};

const automatic: AdjustParams = {
  ...neutralAdjustParams,
  light: 6,
  exposure: 4,
  contrast: 10,
  highlights: -8,
  shadows: 12,
  vibrance: 8,
  saturation: 4,
  clarity: 6,
};

/** The tool that adjusts a picture's colours on this machine. */
export function AdjustTool({ nodeId, image, preview }: ToolProps) {
  usePanelTracking('tool.adjust');
  const { params, setParams, reset } = useToolDraft({
    nodeId,
    tool: 'adjust',
    defaults: neutralAdjustParams,
    buildPrompt: () => '',
  });
  const [group, setGroup] = useState('光线');
  const [isApplying, setApplying] = useState(false);

  async function apply() {
    setApplying(true);
    try {
      const src = await gradePicture(image, params);
      if (isCanvasReadonly()) return;
      const result = { sourceNodeId: nodeId, src, params: { ...params } };
      // The user may have deleted the source node or left the project in the meantime.
      if (!handleImageAdjustResult(result)) throw new Error('源图片节点不存在');
      toast.success('调色结果已添加到画布');
      if (nodeToolOn(nodeId)?.subject === 'adjust') closeNodeTool();
    } catch (error) {
      toast.failure('调色失败', error);
    } finally {
      setApplying(false);
    }
  }

  const tabs = Object.entries(groups).map(([value, sliders]) => ({
    value,
    label: (
      <>
        {value}
        {sliders.some(([key]) => params[key] !== 0) && (
          <i className={styles.dot} role="img" aria-label="本组已调整" />
        )}
      </>
    ),
  }));
  const painted = {
    '--filter': gradingToCssFilter(params),
    '--edges': Math.max(0, params.vignette) / 100,
    '--centre': Math.max(0, -params.vignette) / 100,
    '--soft': Math.max(0, params.softLight) / 200,
  } as CSSProperties;
  return (
    <ToolCard
      title="调色"
      hint="「应用」后本地导出为新节点，不走云端"
      head={
        <IconButton
          label="自动调色"
          title="自动调色"
          disabled={isApplying}
          onClick={() => setParams(automatic)}
        >
          <Wand2 size={15} />
        </IconButton>
      }
      actions={
        <>
          <Button variant="ghost" size="sm" disabled={isApplying} onClick={() => reset()}>
            重置
          </Button>
          <Button size="sm" disabled={isApplying || !hasAdjustments(params)} onClick={apply}>
            {isApplying ? '应用中…' : '应用'}
          </Button>
        </>
      }
    >
      <div className={`${panel.stage} ${styles.stage}`} style={painted}>
        {preview && (
          <figure className={styles.picture}>
            <img src={preview} alt="调色预览" draggable={false} />
            <i />
          </figure>
        )}
      </div>
      <div className={panel.settings}>
        <SegmentedControl aria-label="调色分组" size="sm" value={group} options={tabs} onChange={setGroup} />
        {groups[group]?.map(([key, label]) => (
          <Slider
            key={key}
            label={label}
            numberLabel={`${label} 数值`}
            value={clampAdjustValue(params[key])}
            min={-100}
            max={100}
            step={1}
            onChange={value => setParams({ [key]: value })}
          />
        ))}
      </div>
    </ToolCard>
  );
}
