import { useSyncExternalStore } from 'react';
import { undoRouter } from '@/canvas/model/openHistory';
import { onWindowEvent } from '@/common/windowEvents';
import { IconButton } from '@/kit/controls/IconButton';
import { editCommands } from '../../commands/editCommands';
import { shortcutText } from '../../commands/keys/keymap';
import { runCommand } from '../../commands/userCommands';

const onAvailability = (listener: () => void) => onWindowEvent('orvex_undo_state', listener);

/** Undo and redo of the canvas. */
export function StepButtons() {
  const { canUndo, canRedo } = useSyncExternalStore(onAvailability, () => undoRouter.availability);
  const steps = [
    { command: editCommands.undo, isPossible: canUndo },
    { command: editCommands.redo, isPossible: canRedo },
  ];
  return steps.map(({ command, isPossible }) => (
    <IconButton
      key={command.id}
      label={command.label}
      title={`${command.label} ${shortcutText(command.shortcut)}`}
      disabled={!isPossible}
      onClick={() => runCommand(command)}
    >
      <command.icon />
    </IconButton>
  ));
}
