import { sortByMatch } from '@/canvas/view/mentions/libraryTree';

/** A quick function that a slash calls. */
export interface PickerCommand {
  id: string;
  name: string;
  description: string;
}

const mostCommands = 20;

export function filterCommands<Command extends PickerCommand>(
  commands: readonly Command[],
  typed: string,
): Command[] {
  const filter = typed.toLowerCase();
  const matches = ({ name, description, id }: Command) =>
    [name, description, id].some(text => text.toLowerCase().includes(filter));
  return sortByMatch(commands.filter(matches), filter).slice(0, mostCommands);
}
