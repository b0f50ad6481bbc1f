import { channelOf } from '@/common/bridge/members';
import type { HostConnection } from './connection';

/** Hears of the keys that no listener of the page has handled. */
function onUnhandledKey(listener: (event: KeyboardEvent, isCommand: boolean) => void) {
  const isMac = tavrelFacts.platform === 'darwin';
  const listen = (event: KeyboardEvent) => {
    if (!event.defaultPrevented) listener(event, isMac ? event.metaKey : event.ctrlKey);
  };
  // Put behind the page's own listeners before each key reaches them. The document hears of it after the window's own
  // capturing listeners, which may put theirs there in the same way.
  const moveToEnd = () => {
    window.removeEventListener('keydown', listen);
    window.addEventListener('keydown', listen);
  };
  document.addEventListener('keydown', moveToEnd, { capture: true });
}

/**
 * The keys of a desktop application's menu, which no browser window has. The browser's own (copy, select all, reload,
 * zoom, full screen, developer tools) need nothing here.
 */
export function listenToMenuKeys(host: HostConnection): void {
  onUnhandledKey((event, isCommand) => {
    if (!isCommand || event.altKey || event.key.toLowerCase() !== 'z') return;
    if (host.announce(channelOf(event.shiftKey ? 'onAppRedo' : 'onAppUndo'))) event.preventDefault();
  });
}

const commandKeys = [...'dfghjnopstu'];
/** On macOS "h" hides the window, as in every program. */
const macCommandKeys = [...'dfgjnopstuy,'];
const plainKeys = ['F1', 'F3', 'F7'];

/** New tabs, history, downloads, printing and what else a browser opens beside its page: no part of a studio. */
export function silenceBrowserKeys(): void {
  const isMac = tavrelFacts.platform === 'darwin';
  const letters = isMac ? macCommandKeys : commandKeys;
  onUnhandledKey((event, isCommand) => {
    const { key, shiftKey } = event;
    const isBrowsers = isCommand
      ? letters.includes(key.toLowerCase()) || (shiftKey && key === (isMac ? 'Backspace' : 'Delete'))
      : plainKeys.includes(key) || (shiftKey && key === 'Escape');
    if (isBrowsers) event.preventDefault();
  });
}

/** For a frame, whose keys never reach the page around it: the browser would load that anew, with all that it holds. */
export function holdReloadKeys(ask: () => void): void {
  onUnhandledKey((event, isCommand) => {
    if (event.key !== 'F5' && !(isCommand && event.key.toLowerCase() === 'r')) return;
    event.preventDefault();
    ask();
  });
}
