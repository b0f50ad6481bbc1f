/*
 * Runs in the agent's page inside the studio's frame and links the two by a message port. The
 * frame posts a hello to its parent, and the welcome that comes back carries the port; what is
 * sent earlier waits in a queue. Messages from the studio go through `news`, which checks them,
 * keeps the last value and tells the subscribers. The page itself sees only the frozen
 * `tavrelHost`, whose methods send messages or subscribe to that news.
 */
import {
  type AgentPageMessage,
  type AgentPageNews,
  agentHello,
  agentWelcome,
  type QelHostAction,
} from '@/common/agent/page';
import { isRecord } from '@/common/isRecord';
import { holdReloadKeys } from './keys';
import { catchOutsideLinks, hideTheBrowser } from './windowHabits';

declare const agentFacts: { studioOrigin: string; devUi: boolean };

type Listener<Value> = (value: Value) => void;

/** The last value of one kind, for those who ask early and late. */
function createNews<Value>(read: (given: unknown) => Value | undefined) {
  // Wrapped in an object, so that a received null or false still counts as a value to replay.
  let current: { value: Value } | undefined;
  const listeners = new Set<Listener<Value>>();
  const tell = (listener: Listener<Value>, value: Value) => {
    try {
      listener(value);
    } catch (error) {
      console.error(error);
    }
  };
  return {
    receive(given: unknown) {
      const value = read(given);
      if (value === undefined) return;
      current = { value };
      // Goes through a copy: a listener added meanwhile already gets the value from `subscribe`
      // and would otherwise hear it twice.
      for (const listener of [...listeners]) tell(listener, value);
    },
    subscribe(listener: unknown): () => void {
      if (typeof listener !== 'function') return () => {};
      // A new function for each subscription, so a listener given twice is held twice and each
      // stop removes just its own.
      const hear = (value: Value) => listener(value);
      listeners.add(hear);
      if (current) tell(hear, current.value);
      return () => void listeners.delete(hear);
    },
  };
}

/**
 * A reader that answers undefined drops the message, and the last good value stays. Flags are
 * filtered one by one: { a: true, b: 'x' } becomes { a: true }, frozen because all listeners share
 * the object.
 */
const news = {
  'tq:canvas-access': createNews(given =>
    isRecord(given) && typeof given.remote === 'boolean' && typeof given.user === 'boolean'
      ? { remote: given.remote, user: given.user }
      : undefined,
  ),
  'tq:feature-tutorials': createNews(given =>
    isRecord(given) && typeof given.available === 'boolean' ? { available: given.available } : undefined,
  ),
  'tq:entry-flags': createNews(given =>
    isRecord(given)
      ? Object.freeze(
          Object.fromEntries(Object.entries(given).filter(([, flag]) => typeof flag === 'boolean')),
        )
      : undefined,
  ),
  'tq:theme': createNews(given => given),
  'tq:ping': createNews(given => given),
} satisfies Record<keyof AgentPageNews, unknown>;

news['tq:theme'].subscribe((theme: unknown) => {
  // Set before the event goes out, so that its listeners can already read the new theme.
  Object.assign(globalThis, { __TQ_QEL_THEME__: theme });
  window.dispatchEvent(new Event('tq-qel-theme'));
});

news['tq:ping'].subscribe(() => send('tq:alive'));

let port: MessagePort | undefined;
const waiting: AgentPageMessage[] = [];

function send(channel: AgentPageMessage['channel'], ...args: unknown[]) {
  if (port) port.postMessage({ channel, args });
  else waiting.push({ channel, args });
}

const act = (action: QelHostAction) => send('tq:host-action', action);

// Only the parent window, at the studio's origin, can hand over the port. Setting `onmessage` also
// starts the port.
window.addEventListener('message', ({ source, origin, data, ports }) => {
  const [given] = ports;
  if (source !== window.parent || origin !== agentFacts.studioOrigin || data !== agentWelcome || !given)
    return;
  port = given;
  given.onmessage = ({ data: message }) => {
    // Own names only: a channel such as "toString" would otherwise find a member of the prototype.
    if (isRecord(message) && Object.hasOwn(news, String(message.channel)))
      news[message.channel as keyof AgentPageNews].receive(message.value);
  };
  for (const message of waiting.splice(0)) given.postMessage(message);
});

// A frame within the agent's page has no studio around it.
if (window.parent === window.top) {
  const host = {
    devUi: agentFacts.devUi,
    back: () => act('back'),
    toggleFullscreen: () => act('fullscreen'),
    frameReady() {
      send('tq:frame-ready');
      return true;
    },
    openPluginManager: () => act('plugins'),
    restart: () => act('restart'),
    toggleLogs: () => act('logs'),
    // Anything but a plain true closes; `setCanvasAllowed` likewise denies.
    setSidebarOpen: (open: unknown) => act(open === true ? 'sidebar-open' : 'sidebar-close'),
    focusNode: (nodeId: unknown) => typeof nodeId === 'string' && send('tq:host-focus-node', nodeId),
    onCanvasAccess: news['tq:canvas-access'].subscribe,
    setCanvasAllowed: (allowed: unknown) => act(allowed === true ? 'canvas-allow' : 'canvas-deny'),
    onFeatureTutorials: news['tq:feature-tutorials'].subscribe,
    openTutorials: () => act('open-tutorials'),
    onEntryFlags: news['tq:entry-flags'].subscribe,
  };
  Object.defineProperty(globalThis, 'tavrelHost', { value: Object.freeze(host) });
  window.addEventListener('focus', () => send('tq:focus'));
  holdReloadKeys(() => act('reload'));
  catchOutsideLinks(address => send('tq:open-link', address));
  // Comes last, when the listener for the welcome is already in place.
  window.parent.postMessage(agentHello, agentFacts.studioOrigin);
}
if (tavrelFacts.hasWindow) hideTheBrowser();
