const stepMs = 80;
const smallestStep = 4;
/** However many wait, all are there after this many steps. */
const mostSteps = 24;

/** Lets the nodes of a plan go a few at a time. */
export function startStagedHydration(order: readonly string[], onRelease: () => void) {
  const waiting = new Set(order);
  const step = Math.max(smallestStep, Math.ceil(order.length / mostSteps));
  const timer =
    order.length > 0 ? setInterval(() => release([...waiting].slice(0, step)), stepMs) : undefined;

  function release(ids: readonly string[]) {
    const before = waiting.size;
    for (const id of ids) waiting.delete(id);
    if (waiting.size === 0) clearInterval(timer);
    if (waiting.size < before) onRelease();
  }

  return {
    waiting: waiting as ReadonlySet<string>,
    plannedCount: order.length,
    release,
    stop: () => clearInterval(timer),
  };
}
