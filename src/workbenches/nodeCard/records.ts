import type { CanvasNodeData } from '@/canvas/model/records';
import type { RunPlan } from '@/generation/plan/records';
import type { NodeWish } from '@/generation/plan/wishOfNode';

/** What a card shows. All of it lies in the node, but for what was typed a moment ago. */
export interface CardState extends NodeWish {
  mentionsEnabled: boolean;
  /** The task type changes by hand only. */
  tabLocked: boolean;
  /** Why the card takes no picture now. */
  imageBlockReason: string | undefined;
  /** What the run button would order. */
  plan: RunPlan;
}

/** One undo step. */
export interface WorkbenchSnapshot {
  prompt: string;
  fields: CanvasNodeData;
  incomingSources: string[];
}
