import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { imageTargets, sceneModes } from '../../config/options';
import type { PromptReverseOptions } from '../../records';
import styles from './panel.module.css';

type Goal = Pick<PromptReverseOptions, 'sceneMode' | 'targetModel'>;

interface GoalFieldsProps {
  mediaKind: 'image' | 'video';
  goal: Goal;
  onChange(change: Partial<Goal>): void;
}

/** Chooses the target model and the scene mode that the prompts are written for. */
export const GoalFields = ({ mediaKind, goal, onChange }: GoalFieldsProps) => (
  <>
    <div className={styles.field}>
      <span>反推方向</span>
      <SegmentedControl
        size="sm"
        aria-label="反推方向"
        value={goal.sceneMode}
        options={sceneModes}
        onChange={sceneMode => onChange({ sceneMode })}
      />
    </div>
    {mediaKind === 'image' && (
      <div className={styles.field}>
        <span>目标模型</span>
        <SegmentedControl
          size="sm"
          aria-label="目标模型"
          value={goal.targetModel}
          options={imageTargets}
          onChange={targetModel => onChange({ targetModel })}
        />
      </div>
    )}
  </>
);
