/**
 * Every window event of the page with its detail. Rooms add theirs in a file `events.ts` of their own:
 *
 *     declare module '@/common/windowEvents' {
 *       interface WindowEvents { orvex_open_lightbox: { imageUrl: string } }
 *     }
 *
 * so that a name stands once, and senders and listeners agree on the detail.
 */
export interface WindowEvents {
  /** The web session ended; the browser edition signs out. */
  orvex_session_expired: undefined;
}

export type WindowEventName = keyof WindowEvents;

type DetailArgument<Name extends WindowEventName> = undefined extends WindowEvents[Name]
  ? [detail?: WindowEvents[Name]]
  : [detail: WindowEvents[Name]];

export function sendWindowEvent<Name extends WindowEventName>(
  name: Name,
  ...[detail]: DetailArgument<Name>
): void {
  if (typeof window === 'undefined') return;
  window.dispatchEvent(new CustomEvent(name, { detail }));
}

/** Answers how to stop listening. */
export function onWindowEvent<Name extends WindowEventName>(
  name: Name,
  listener: (detail: WindowEvents[Name]) => void,
): () => void {
  if (typeof window === 'undefined') return () => {};
  const receive = (event: Event) => listener((event as CustomEvent<WindowEvents[Name]>).detail);
  window.addEventListener(name, receive);
  return () => window.removeEventListener(name, receive);
}
