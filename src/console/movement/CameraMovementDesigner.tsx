/*
 * Shows a chip that opens the movement dialog and keeps the chosen movement as text in the prompt.
 * Each render reads the movement back from the prompt into a shot, which gives the chip its count
 * and title and the dialog its starting selection. Choices in the open dialog live in local state
 * until the done button writes them through `onPromptSync`; closing drops them.
 */
import { Video } from 'lucide-react';
import { useState } from 'react';
import { applyMovementSelection, movementSelectionOfShot } from '@/generation/shots/movementSelection';
import { movementInPrompt, shotMovementText } from '@/generation/shots/movementText';
import type { MovementSelection } from '@/generation/shots/records';
import { toast } from '@/kit/dialogs/toast';
import { ControlChip } from '../shell/ControlChip';
import { MovementDialog } from './MovementDialog';
import styles from './movement.module.css';
import { countChoices, movementLabel, replaceMovementText } from './movementRules';

interface CameraMovementDesignerProps {
  /** Undo keys pressed in the dialog are the console's. */
  controlHistoryRoot?: boolean;
  /** Why no movement can be chosen now. */
  refusal?: string;
  /** Holds the movement's text, and nothing else does. */
  prompt: string;
  /** Only the dialog's two buttons change the prompt. */
  onPromptSync(prompt: string): void;
}

export function CameraMovementDesigner({
  controlHistoryRoot,
  refusal,
  prompt,
  onPromptSync,
}: CameraMovementDesignerProps) {
  /** The movement in the open dialog; nothing while the dialog is closed. */
  const [selection, setSelection] = useState<MovementSelection>();
  // The prompt is the only record of the movement, so editing its text by hand changes the chip at
  // the next render.
  const written = movementInPrompt(prompt);
  const shot = written ? applyMovementSelection({}, movementSelectionOfShot(written.shot)) : null;
  const count = countChoices(shot);

  // With no movement written, the previous text is empty and is found at the prompt's end, so the
  // new text is appended: 猫 and 推 give "猫, 推".
  const write = (text: string) => onPromptSync(replaceMovementText(prompt, written?.text ?? '', text));

  function finish() {
    const text = shotMovementText(applyMovementSelection({}, selection ?? {}));
    // Replacing moves the movement to the end of the prompt, so an unchanged text is left where it
    // stands.
    if (text !== (written?.text ?? '')) write(text);
    toast.success('运镜已应用，会加入提示词');
    setSelection(undefined);
  }

  return (
    <>
      <ControlChip
        aria-pressed={count > 0}
        disabled={refusal !== undefined}
        title={refusal ?? movementLabel(shot)}
        onClick={() => setSelection(movementSelectionOfShot(shot ?? {}))}
      >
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
        open={selection !== undefined}
        selection={selection ?? movementSelectionOfShot({})}
        onChange={setSelection}
        onClear={() => {
          // An empty selection keeps the dialog open, where undefined would close it.
          setSelection(movementSelectionOfShot({}));
          if (written) write('');
        }}
        onDone={finish}
        onClose={() => setSelection(undefined)}
      />
    </>
  );
}
