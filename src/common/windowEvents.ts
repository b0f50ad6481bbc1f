import { createListeners } from './listeners';
import { together } from './together';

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
  /** The page has found the host, or lost it. */
  orvex_host_connection: { isConnected: boolean };
  /** The system has no program that opens this link, or it failed. */
  orvex_link_not_opened: { address: string };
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

/** Sends a request that a listener may take on by answering true. Answers whether one did. */
export function offerWindowEvent<Name extends WindowEventName>(
  name: Name,
  detail: WindowEvents[Name],
): boolean {
  if (typeof window === 'undefined') return false;
  return !window.dispatchEvent(new CustomEvent(name, { detail, cancelable: true }));
}

/** How many listen to each event, and who wants to hear when an event gets its first listener or loses its last. */
const listening = new Map<WindowEventName, number>();
const hearingChanged = createListeners();

function countListener(name: WindowEventName, step: 1 | -1): void {
  const count = (listening.get(name) ?? 0) + step;
  listening.set(name, count);
  if (count === (step === 1 ? 1 : 0)) hearingChanged.call();
}

const askedFor = new Set<WindowEventName>();

/** Whether anybody listens. A control that sends a request asks this before it shows. */
export function isHeard(name: WindowEventName): boolean {
  askedFor.add(name);
  return Boolean(listening.get(name));
}

/** The events whose controls don't show, because nobody listens. */
export const unheardEvents = (): string[] => [...askedFor].filter(name => !listening.get(name)).sort();

/** Calls back whenever the answer of `isHeard` changes for any event. Answers how to stop. */
export const onHearingChange = hearingChanged.add;

/** Answers how to stop listening. */
export function onWindowEvent<Name extends WindowEventName>(
  name: Name,
  listener: (detail: WindowEvents[Name]) => unknown,
): () => void {
  if (typeof window === 'undefined') return () => {};
  const receive = (event: Event) => {
    if (listener((event as CustomEvent<WindowEvents[Name]>).detail) === true) event.preventDefault();
  };
  const target = window;
  target.addEventListener(name, receive);
  countListener(name, 1);
  let isListening = true;
  return () => {
    if (!isListening) return;
    isListening = false;
    target.removeEventListener(name, receive);
    countListener(name, -1);
  };
}

/** Listens to several events together. Answers how to stop. */
export function onWindowEvents(
  handlers: {
    [Name in WindowEventName]?: (detail: WindowEvents[Name]) => unknown;
  },
): () => void {
  return together(
    ...Object.entries(handlers).map(([name, handler]) =>
      onWindowEvent(name as WindowEventName, handler as (detail: unknown) => unknown),
    ),
  );
}
