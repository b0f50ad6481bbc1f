import type { CommandNode } from '../args';
import type { CanvasCommandContext, CommandArgs } from '../records';

/** The node that an action works on, with the medium that it counts as. */
export interface ActionTarget extends CommandNode {
  kind: 'image' | 'video';
  url: string;
}

export interface NodeAction {
  nodeKinds: readonly ActionTarget['kind'][];
  /** The names that `params` may hold. */
  params: readonly string[];
  /** Answers the ids of the result nodes. */
  run(target: ActionTarget, params: CommandArgs, context: CanvasCommandContext): Promise<string[]>;
}
