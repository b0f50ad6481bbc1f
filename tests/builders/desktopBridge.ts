import type { CredentialChange, DesktopBridge } from '@/common/bridge/api';
import type { CredentialName } from '@/common/settings';

/**
 * Puts a page into the desktop edition: the given members and a credential store in memory. The answer holds the
 * store's entries; `leave` puts the page back into the browser edition.
 */
export function enterDesktop(members: Omit<DesktopBridge, 'credentials'> = {}) {
  const stored = new Map<CredentialName, string>();
  const listeners = new Set<(change: CredentialChange) => void>();
  globalThis.DesktopBridge = {
    ...members,
    credentials: {
      readAll: async () => Object.fromEntries(stored),
      save: async (name, value) => void stored.set(name, value),
      remove: async name => void stored.delete(name),
      onChanged(listener) {
        listeners.add(listener);
        return () => listeners.delete(listener);
      },
    },
  };
  return {
    stored,
    /** As another page of the studio does it. */
    changeElsewhere(name: CredentialName, value?: string) {
      if (value) stored.set(name, value);
      else stored.delete(name);
      for (const listener of listeners) listener({ name, value });
    },
    leave() {
      globalThis.DesktopBridge = undefined;
    },
  };
}
