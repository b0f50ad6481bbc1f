import type { CanvasCommandErrorCode } from '@/common/canvasCommands';
import type { ApiProviderId } from '../catalogue/choices';

/** The facts that a command needs beside the open document, which it reads afresh at every step. */
export interface CanvasCommandContext {
  projectId: string;
  /** The channel that the console has chosen. */
  apiProvider: ApiProviderId;
  layerSplitEnabled: boolean;
}

export type CommandArgs = Readonly<Record<string, unknown>>;

export type CommandHandler = (args: CommandArgs, context: CanvasCommandContext) => unknown;

/** A command's failure. The message speaks to the agent, and says what to do next. */
export class CanvasCommandError extends Error {
  constructor(
    readonly code: CanvasCommandErrorCode,
    message: string,
    readonly data?: unknown,
  ) {
    super(message);
  }
}

export interface ModelChoice {
  id: string;
  name: string;
  group: string;
}

/** The models that the agent may offer the user, in the order of the pickers. */
export interface ModelChoiceList {
  default: string | undefined;
  options: ModelChoice[];
}
