type EventsOf<Target> = Target extends Window
  ? WindowEventMap
  : Target extends Document
    ? DocumentEventMap
    : HTMLElementEventMap;

/** Hears the browser's own events. Answers how to stop. */
export function listen<Target extends Window | Document | HTMLElement, Name extends keyof EventsOf<Target>>(
  target: Target,
  names: Name | readonly Name[],
  listener: (event: EventsOf<Target>[Name]) => unknown,
  options?: AddEventListenerOptions,
): () => void {
  const listening = new AbortController();
  for (const name of [names].flat())
    target.addEventListener(name as string, listener as EventListener, {
      ...options,
      signal: listening.signal,
    });
  return () => listening.abort();
}
