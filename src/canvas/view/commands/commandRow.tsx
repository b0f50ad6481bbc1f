import { peekCanvasReadonly } from '@/canvas/model/readonlyState';
import type { MenuItem } from '@/kit/overlays/MenuList';
import { shortcutText } from './keys/keymap';
import { type CommandTarget, commandLabel, runCommand, type UserCommand } from './userCommands';

/** A command as a row of any menu. */
export function commandRow(command: UserCommand, target: CommandTarget = {}): MenuItem {
  const { id, icon: Icon, shortcut, hint, tone, changesCanvas } = command;
  return {
    key: id,
    label: commandLabel(command, target),
    icon: Icon && <Icon color={tone === 'brand' ? 'var(--brand)' : undefined} />,
    hint: hint ?? (shortcut && shortcutText(shortcut)),
    danger: tone === 'danger',
    disabled: changesCanvas && peekCanvasReadonly(),
    onSelect: () => runCommand(command, target),
  };
}
