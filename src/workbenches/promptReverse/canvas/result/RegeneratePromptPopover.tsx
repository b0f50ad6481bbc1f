import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { Popover } from '@/kit/overlays/Popover';
import type { PromptReverseResult } from '../../records';
import { GoalFields } from '../panel/GoalFields';
import styles from '../panel/panel.module.css';
import { canReword, regeneratePromptReverse } from '../runs/regenerate';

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
  const isOffered = canReword(result, goal.sceneMode);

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
        <footer className={`cx-stack ${styles.footer}`}>
          <p>
            {isOffered
              ? '沿用已有的画面分析，只重写提示词（调用一次模型）；新结果放在旁边的新节点，原结果保留。'
              : '视频的提示词由已有的画面分析写成，按这个方向重写不会有变化。'}
          </p>
          {isOffered && (
            <Button generates onClick={start}>
              生成
            </Button>
          )}
        </footer>
      </div>
    </Popover>
  );
}
