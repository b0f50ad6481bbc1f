/** A workbench that keeps work of its own beside the project's. */
export interface LeaveGuard {
  /** Stores what it can, without a question. */
  save(): Promise<unknown>;
  /** Saves and closes. False when it stays open. */
  leave(): Promise<boolean>;
  /** Whether the tool holds anything that `save` doesn't store. */
  holdsUnsaved?(): boolean;
}

const guards = new Set<LeaveGuard>();

/** Answers how to withdraw it. */
export function addLeaveGuard(guard: LeaveGuard): () => void {
  guards.add(guard);
  return () => void guards.delete(guard);
}

export const workbenchesHoldUnsaved = (): boolean => [...guards].some(guard => guard.holdsUnsaved?.());

export const saveWorkbenches = () => Promise.allSettled([...guards].map(guard => guard.save()));

/** What was opened last is left first: it may still change what the others keep. */
export async function leaveWorkbenches(): Promise<boolean> {
  for (const guard of [...guards].reverse()) {
    if (!(await guard.leave())) return false;
  }
  return true;
}
