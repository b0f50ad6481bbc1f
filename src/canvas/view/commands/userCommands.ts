import type { LucideIcon } from 'lucide-react';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import type { CanvasNode, Point } from '@/canvas/model/records';
import type { ShortcutActionId } from './keys/actions';

/** The node or the place on which a menu was opened. Keys and toolbars give neither. */
export interface CommandTarget {
  node?: CanvasNode;
  /** The place of the click, in the canvas's coordinates. */
  point?: Point;
}

/** Something that the user can ask for, described once for its menu rows, its keys and its buttons. */
export interface UserCommand {
  /** The command's rows stand where menus/layouts.ts names this id. */
  id: string;
  label: string | ((target: CommandTarget) => string);
  icon?: LucideIcon;
  /** The action of keys/actions.ts whose keys run it. */
  shortcut?: ShortcutActionId;
  /** A grey note in its row, in place of the keys. */
  hint?: string;
  tone?: 'brand' | 'danger';
  /** A read-only project refuses it, and says why. */
  changesCanvas?: boolean;
  /** While this answers false, the command has no row and does nothing. */
  isAvailable?(target: CommandTarget): boolean;
  run(target: CommandTarget): unknown;
}

const commands = new Map<string, UserCommand>();

/** Gives commands their rows and keys. Answers how to take them away. */
export function registerCommands(added: readonly UserCommand[]): () => void {
  for (const command of added) commands.set(command.id, command);
  return () => {
    for (const command of added) if (commands.get(command.id) === command) commands.delete(command.id);
  };
}

export const findCommand = (id: string) => commands.get(id);

export const commandForShortcut = (action: ShortcutActionId) =>
  [...commands.values()].find(({ shortcut }) => shortcut === action);

export const canRunCommand = (command: UserCommand, target: CommandTarget = {}) =>
  command.isAvailable?.(target) ?? true;

export const commandLabel = ({ label }: UserCommand, target: CommandTarget = {}) =>
  typeof label === 'string' ? label : label(target);

export function runCommand(command: UserCommand, target: CommandTarget = {}): void {
  if (!canRunCommand(command, target) || (command.changesCanvas && isCanvasReadonly())) return;
  void command.run(target);
}
