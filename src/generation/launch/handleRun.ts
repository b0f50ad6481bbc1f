import { openDocument } from '@/canvas/model/openDocument';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { planRun } from '../plan/planRun';
import type { RunWish } from '../plan/records';
import { type RunTarget, type StartedRun, startPlan } from '../plan/startPlan';

/** A second press while the first is being measured or confirmed would pay twice. */
let isPreparing = false;

/**
 * The console's run button. Answers once the result nodes are on the canvas and their tasks have started; nothing when
 * the run was refused or the user called it off.
 */
export async function handleRun(wish: RunWish, target?: RunTarget): Promise<StartedRun | undefined> {
  if (isPreparing || isCanvasReadonly()) return undefined;
  isPreparing = true;
  try {
    const outcome = await startPlan(planRun(wish, openDocument.nodes), target);
    return outcome.started ? outcome : undefined;
  } finally {
    isPreparing = false;
  }
}
