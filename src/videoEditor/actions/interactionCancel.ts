const running = new Set<{ fn: () => void }>();

/** While a gesture is registered, Escape cancels it and leaves the selection alone. Answers how to end that. */
export function registerInteractionCancel({ fn }: { fn: () => void }): () => void {
  const entry = { fn };
  running.add(entry);
  return () => void running.delete(entry);
}

/** For a `PointerDrag` of the editor. */
export const offerInteractionCancel = (cancel: () => void) => registerInteractionCancel({ fn: cancel });

/** Cancels the gesture that began last. False when none is running. */
export function cancelInteraction(): boolean {
  const latest = [...running].at(-1);
  latest?.fn();
  return latest !== undefined;
}
