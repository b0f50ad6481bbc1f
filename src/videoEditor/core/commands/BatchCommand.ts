import { Command, type CommandOutcome, type CommandResult } from './Command';

function lastSelecting(outcomes: CommandOutcome[]): CommandResult | undefined {
  return outcomes.findLast((outcome): outcome is CommandResult => Boolean(outcome?.selection));
}

/** Several commands as one step of the history. */
export class BatchCommand extends Command {
  constructor(private readonly commands: readonly Command[]) {
    super();
  }

  execute(): CommandResult | undefined {
    return lastSelecting(this.commands.map(command => command.execute()));
  }

  undo(): void {
    for (const command of this.commands.toReversed()) command.undo();
  }

  override redo(): CommandResult | undefined {
    return lastSelecting(this.commands.map(command => command.redo()));
  }
}
