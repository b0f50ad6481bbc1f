import type { HostResult } from '@/common/results';
import { sendWindowEvent } from '@/common/windowEvents';
import type { HostConnection } from './connection';
import { silenceBrowserKeys } from './keys';

/**
 * Hands on every new window that the page asks for. So it does with links to other sites: in the page's place they would
 * leave a window without a title bar and a way back.
 */
export function catchOutsideLinks(openAddress: (address: string) => void): void {
  const open = (link: string) => openAddress(new URL(link, location.href).href);
  window.open = (address?: string | URL) => {
    if (address) open(String(address));
    return null;
  };
  const follow = (event: MouseEvent) => {
    const link = event.target instanceof Element ? event.target.closest('a') : null;
    const isContextMenu = event.button === 2;
    if (!link?.href || link.hasAttribute('download') || isContextMenu || event.defaultPrevented) return;
    const isNewWindow = link.target === '_blank' || event.ctrlKey || event.metaKey || event.button === 1;
    const isElsewhere = /^https?:$/.test(link.protocol) && link.origin !== location.origin;
    if (!isNewWindow && !isElsewhere) return;
    event.preventDefault();
    open(link.href);
  };
  window.addEventListener('click', follow);
  window.addEventListener('auxclick', follow);
}

/** Below this size the studio's panels cover each other. */
export const smallestWindow = { width: 1200, height: 700 };

/** The system lets a browser's window become as small as it likes; this one grows back once it is let go. */
function keepRoom() {
  let timer: ReturnType<typeof setTimeout>;
  window.addEventListener('resize', () => {
    clearTimeout(timer);
    timer = setTimeout(() => {
      const { outerWidth, outerHeight } = window;
      const width = Math.max(outerWidth, Math.min(smallestWindow.width, screen.availWidth));
      const height = Math.max(outerHeight, Math.min(smallestWindow.height, screen.availHeight));
      const isSmall = width > outerWidth || height > outerHeight;
      if (isSmall && document.visibilityState === 'visible') window.resizeTo(width, height);
    }, 300);
  });
}

/** Has the page behave as in a desktop window, where a browser's does otherwise. */
export function behaveAsDesktopWindow(host: HostConnection): void {
  // The system opens links in the user's browser.
  catchOutsideLinks(async address => {
    const answer = await host.call('open-external', [address]).catch(() => undefined);
    if (!(answer as HostResult | undefined)?.success) sendWindowEvent('orvex_link_not_opened', { address });
  });
  hideTheBrowser();
  keepRoom();
  void navigator.storage.persist();
  // The host sees that the page wants to stay, and asks it whether to close.
  window.addEventListener('beforeunload', event => event.preventDefault());
}

const withoutText = '[type="range"], [type="checkbox"], [type="radio"], [type="color"]';

/** For frames too: their keys, clicks and drops never reach the page around them. */
export function hideTheBrowser(): void {
  silenceBrowserKeys();
  // The browser's menu offers to reload and to print; in a text field it offers to paste. Much keeps the event to itself.
  window.addEventListener(
    'contextmenu',
    event => {
      const isField =
        event.target instanceof Element &&
        event.target.closest(`input:not(${withoutText}), textarea, [contenteditable]`);
      if (!isField) event.preventDefault();
    },
    true,
  );
  // A file that is dropped beside every target would replace the studio. A field takes text, but no card, which has an id as its
  // text.
  for (const type of ['dragover', 'drop'] as const) {
    window.addEventListener(type, event => {
      const { target, dataTransfer } = event;
      const isInField =
        target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea'));
      const isText = dataTransfer?.types.every(format => /^text\/|lexical/.test(format));
      if (event.defaultPrevented || (isInField && isText)) return;
      event.preventDefault();
      if (dataTransfer) dataTransfer.dropEffect = 'none';
    });
  }
}
