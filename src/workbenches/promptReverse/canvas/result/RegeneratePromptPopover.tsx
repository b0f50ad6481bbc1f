import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { Popover } from '@/kit/overlays/Popover';
import { imageTargets, sceneModes } from '../../config/options';
import type { PromptReverseResult } from '../../records';
import styles from '../panel/panel.module.css';
import { regeneratePromptReverse } from '../runs/regenerate';

interface RegeneratePromptPopoverProps {
  nodeId: string;
  anchor: HTMLElement | null;
  result: PromptReverseResult;
  onClose(): void;
}

/** Chooses what the prompts are written for this time. */
export function RegeneratePromptPopover({ nodeId, anchor, result, onClose }: RegeneratePromptPopoverProps) {
  const [sceneMode, setSceneMode] = useState(result.options.sceneMode);
  const [targetModel, setTargetModel] = useState(result.options.targetModel);
  const isPicture = result.mediaKind === 'image';

  function start() {
    void regeneratePromptReverse({ nodeId, sceneMode, ...(isPicture && { targetModel }) });
    onClose();
  }

  return (
    <Popover open anchorEl={anchor} onClose={onClose}>
      <div
        role="dialog"
        aria-label="重新生成提示词"
        className={`cx-panel ${styles.panel}`}
        onPointerDown={event => event.stopPropagation()}
      >
        <div className={styles.field}>
          <span>反推方向</span>
          <SegmentedControl
            size="sm"
            aria-label="反推方向"
            value={sceneMode}
            options={sceneModes}
            onChange={setSceneMode}
          />
        </div>
        {isPicture && (
          <div className={styles.field}>
            <span>目标模型</span>
            <SegmentedControl
              size="sm"
              aria-label="目标模型"
              value={targetModel}
              options={imageTargets}
              onChange={setTargetModel}
            />
          </div>
        )}
        <footer className={styles.footer}>
          <p>沿用已有的画面分析，只重写提示词（调用一次模型）；新结果放在旁边的新节点，原结果保留。</p>
          <Button onClick={start}>生成</Button>
        </footer>
      </div>
    </Popover>
  );
}
