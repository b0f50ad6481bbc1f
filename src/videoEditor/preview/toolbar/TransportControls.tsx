/*
 * Renders the step and play buttons, which run their work through the action registry instead of
 * calling playback themselves. Playback state flows the other way, through a useEditor selector,
 * and picks the label and icon of the middle button.
 */
import { Pause, Play, StepBack, StepForward } from 'lucide-react';
import { IconButton, type IconButtonProps } from '@/kit/controls/IconButton';
import { Tooltip } from '@/kit/overlays/Tooltip';
import { invokeAction } from '../../actions/actionRegistry';
import type { EditorAction } from '../../actions/editorActions';
import { useEditor } from '../../core/hooks/useEditor';
import styles from './toolbar.module.css';

/**
 * The label serves as the tooltip too. onClick stands after the spread, so a handler passed in by
 * the caller would be replaced by the action.
 */
function ActionButton({ action, ...button }: IconButtonProps & { action: EditorAction }) {
  return (
    <Tooltip content={button.label}>
      <IconButton {...button} onClick={() => invokeAction(action)} />
    </Tooltip>
  );
}

export function TransportControls() {
  const isPlaying = useEditor(({ playback }) => playback.getIsPlaying());
  return (
    <div className={styles.transport}>
      <ActionButton action="frame-step-backward" label="上一帧" size="sm" className={styles.step}>
        <StepBack />
      </ActionButton>
      <ActionButton
        action="toggle-play"
        label={isPlaying ? '暂停' : '播放'}
        size="lg"
        className={styles.play}
      >
        {isPlaying ? <Pause /> : <Play />}
      </ActionButton>
      <ActionButton action="frame-step-forward" label="下一帧" size="sm" className={styles.step}>
        <StepForward />
      </ActionButton>
    </div>
  );
}
