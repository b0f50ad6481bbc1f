import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { Popover } from '@/kit/overlays/Popover';
import type { PromptReverseResult } from '../../records';
import { GoalFields } from '../panel/GoalFields';
import styles from '../panel/panel.module.css';
import { regeneratePromptReverse } from '../runs/regenerate';

interface RegeneratePromptPopoverProps {
  nodeId: string;
  anchor: HTMLElement | null;
  result: PromptReverseResult;
  onClose(): void;
}

/** Chooses the target of new prompts for a result, and starts writing them. */
export function RegeneratePromptPopover({ nodeId, anchor, result, onClose }: RegeneratePromptPopoverProps) {
  const { mediaKind, options } = result;
  const [goal, setGoal] = useState({ sceneMode: options.sceneMode, targetModel: options.targetModel });

  function start() {
    const { sceneMode, targetModel } = goal;
    void regeneratePromptReverse({ nodeId, sceneMode, ...(mediaKind === 'image' && { targetModel }) });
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
        <GoalFields mediaKind={mediaKind} goal={goal} onChange={change => setGoal({ ...goal, ...change })} />
        <footer className={styles.footer}>
          <p>沿用已有的画面分析，只重写提示词（调用一次模型）；新结果放在旁边的新节点，原结果保留。</p>
          <Button onClick={start}>生成</Button>
        </footer>
      </div>
    </Popover>
  );
}
