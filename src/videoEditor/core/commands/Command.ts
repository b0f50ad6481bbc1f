import type { SelectionPatch } from '../../model/selection';
import type { EditorCore } from '../EditorCore';
import { editorInstance } from '../instance';

export interface CommandResult {
  selection?: SelectionPatch;
  /** Asks that a main track which became empty takes over the track above it. */
  collapseEmptyMain?: boolean;
}

// biome-ignore lint/suspicious/noConfusingVoidType: a command with nothing to tell needs no return statement
export type CommandOutcome = CommandResult | undefined | void;

/** An edit that can be undone. One that changes only tracks extends `TracksCommand`. */
export abstract class Command<Input = unknown> {
  constructor(protected readonly input: Input) {}

  protected get editor(): EditorCore {
    if (!editorInstance.current) throw new Error('No editor core');
    return editorInstance.current;
  }

  /** With a missing target or invalid input it logs the reason and changes nothing. */
  abstract execute(): CommandOutcome;

  abstract undo(): void;

  /** Afterwards the history puts back the tracks and the selection that the step left the first time. */
  redo(): CommandOutcome {
    return this.execute();
  }
}
