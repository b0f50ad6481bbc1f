import { Video } from 'lucide-react';
import { useRef, useState } from 'react';
import { applyMovementSelection, movementSelectionOfShot } from '@/generation/shots/movementSelection';
import { shotMovementText } from '@/generation/shots/movementText';
import type { MovementSelection, StoryboardShot } from '@/generation/shots/records';
import { createStoryboardShot } from '@/generation/shots/storyboard';
import { toast } from '@/kit/dialogs/toast';
import { ControlChip } from '../shell/ControlChip';
import { MovementDialog } from './MovementDialog';
import styles from './movement.module.css';
import { countChoices, movementLabel, replaceMovementText } from './movementRules';

interface CameraMovementDesignerProps {
  visible: boolean;
  /** Undo keys pressed in the dialog are the console's. */
  controlHistoryRoot?: boolean;
  shot: StoryboardShot | null;
  prompt: string;
  /** Follows the dialog choice by choice. */
  onChange(shot: StoryboardShot | null): void;
  /** Only the dialog's two buttons change the prompt. */
  onPromptSync(prompt: string): void;
}

export function CameraMovementDesigner({
  visible,
  controlHistoryRoot,
  shot,
  prompt,
  onChange,
  onPromptSync,
}: CameraMovementDesignerProps) {
  const [isOpen, setOpen] = useState(false);
  const [working, setWorking] = useState<{ selection: MovementSelection; shot: StoryboardShot | null }>();
  /** The movement that stands in the prompt. The run tells of the shot's too, so closing without a word brings it back. */
  const applied = useRef<StoryboardShot | null>(null);
  if (!visible) return null;

  // An undo while the dialog is open brings another shot.
  const selection = working?.shot === shot ? working.selection : movementSelectionOfShot(shot ?? {});
  const count = countChoices(shot);

  function open() {
    applied.current = shot;
    setWorking(undefined);
    setOpen(true);
  }

  function change(next: MovementSelection) {
    const moved = applyMovementSelection(shot ?? createStoryboardShot(0), next);
    const nextShot = moved.movementPrompt ? moved : null;
    setWorking({ selection: next, shot: nextShot });
    onChange(nextShot);
  }

  function write(next: StoryboardShot | null) {
    onPromptSync(replaceMovementText(prompt, shotMovementText(applied.current), shotMovementText(next)));
    applied.current = next;
  }

  function finish() {
    if (shot || applied.current) write(shot);
    toast.success('运镜已应用（拼入生成 prompt）');
    setOpen(false);
  }

  return (
    <>
      <ControlChip aria-pressed={count > 0} title={movementLabel(shot)} onClick={open}>
        <Video aria-hidden />
        运镜
        {count > 0 && (
          <b key={count} className={styles.pop}>
            已选{count}
          </b>
        )}
      </ControlChip>
      <MovementDialog
        controlHistoryRoot={controlHistoryRoot}
        open={isOpen}
        selection={selection}
        onChange={change}
        onClear={() => {
          change(movementSelectionOfShot({}));
          write(null);
        }}
        onDone={finish}
        onClose={() => {
          onChange(applied.current);
          setOpen(false);
        }}
      />
    </>
  );
}
