import type { DesktopBridge } from '@/common/bridge/api';
import type { CredentialName } from '@/common/settings';

/**
 * Puts a page into the desktop edition: the given members and a credential store in memory. The answer holds the
 * store's entries; `leave` puts the page back into the browser edition.
 */
export function enterDesktop(members: Omit<DesktopBridge, 'credentials'> = {}) {
  const stored = new Map<CredentialName, string>();
  globalThis.DesktopBridge = {
    ...members,
    credentials: {
      readAll: async () => Object.fromEntries(stored),
      save: async (name, value) => void stored.set(name, value),
      remove: async name => void stored.delete(name),
    },
  };
  return {
    stored,
    leave() {
      globalThis.DesktopBridge = undefined;
    },
  };
}
