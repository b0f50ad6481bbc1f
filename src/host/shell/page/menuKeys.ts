import { channelOf } from '@/common/bridge/members';
import type { HostConnection } from './connection';

/**
 * The keys of a desktop application's menu, which no browser window has. A page that handles a key itself stops it;
 * the browser's own keys (copy, reload, zoom, full screen, developer tools) need nothing here.
 */
export function listenToMenuKeys(host: HostConnection, platform: string): void {
  window.addEventListener('keydown', event => {
    const isCommand = platform === 'darwin' ? event.metaKey : event.ctrlKey;
    if (!isCommand || event.altKey || event.defaultPrevented || event.key.toLowerCase() !== 'z') return;
    if (host.announce(channelOf(event.shiftKey ? 'onAppRedo' : 'onAppUndo'))) event.preventDefault();
  });
}
