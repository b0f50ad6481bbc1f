/** Longer than any double click takes. */
const doubleClickMs = 600;

/**
 * Call it when a press makes its button go away: the second press of a double click would mean whatever comes to lie
 * there, and that may cost money.
 */
export function dropDoubleClick(): void {
  const listening = new AbortController();
  for (const type of ['mousedown', 'click', 'dblclick'] as const)
    window.addEventListener(
      type,
      event => {
        // A first press begins something new, wherever it is.
        if (event.detail < 2) return event.type === 'mousedown' ? listening.abort() : undefined;
        event.preventDefault();
        event.stopImmediatePropagation();
      },
      { capture: true, signal: listening.signal },
    );
  setTimeout(() => listening.abort(), doubleClickMs);
}
