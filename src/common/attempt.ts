/** The step's answer, or nothing when it throws: for work whose failure must not stop what it accompanies. */
export function attempt<Result>(step: () => Result): Result | undefined {
  try {
    return step();
  } catch {
    return undefined;
  }
}
