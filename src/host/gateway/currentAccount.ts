/*
 * Holds the id of the account in use in memory and lets a page set or clear it over two channels;
 * the id is null until one is set.
 */
import type { ChannelRegistry } from '../channels';

/** Whose requests the host makes, as the page has told it. */
export interface CurrentAccount {
  getAccountId(): string | null;
  set(accountId: string): void;
  clear(): void;
}

export function createCurrentAccount(): CurrentAccount {
  let current: string | null = null;
  return {
    getAccountId: () => current,
    set(accountId) {
      // An empty or non-string id is ignored and leaves the earlier one standing; `clear` is the
      // way back to null.
      if (typeof accountId === 'string' && accountId) current = accountId;
    },
    clear() {
      current = null;
    },
  };
}

export function registerCurrentAccountHandlers(channels: ChannelRegistry, account: CurrentAccount): void {
  channels.handle('setAccountId', accountId => {
    account.set(accountId);
    return { success: true };
  });
  channels.handle('clearAccountId', () => {
    account.clear();
    return { success: true };
  });
}
