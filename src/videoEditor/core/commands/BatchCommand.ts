import { Command, type CommandOutcome, type CommandResult } from './Command';

function lastSelecting(outcomes: CommandOutcome[]): CommandResult | undefined {
  return outcomes.findLast((outcome): outcome is CommandResult => Boolean(outcome?.selection));
}

/** Several commands as one step of the history. */
export class BatchCommand extends Command<readonly Command[]> {
  execute(): CommandResult | undefined {
    return lastSelecting(this.input.map(command => command.execute()));
  }

  undo(): void {
    for (const command of this.input.toReversed()) command.undo();
  }

  override redo(): CommandResult | undefined {
    return lastSelecting(this.input.map(command => command.redo()));
  }
}
