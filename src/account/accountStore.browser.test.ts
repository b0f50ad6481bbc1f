import { expect, test } from 'vitest';
import { createAccountStore } from './accountStore';
import { useAuthState } from './authState';
import type { AccountUser } from './records';

const logInAs = (apiId: number) => useAuthState.setState({ currentUser: { apiId } as AccountUser });

test('a change of account empties the store, and answers that come late are dropped', () => {
  logInAs(1);
  const store = createAccountStore<{ balance?: number }>({});
  const [slow, newer] = [store.latestWriter(), store.latestWriter()];
  newer({ balance: 2 });
  slow({ balance: 1 });
  logInAs(1);
  expect(store.useStore.getState()).toEqual({ balance: 2 });

  logInAs(2);
  expect(newer({ balance: 3 })).toBe(false);
  expect(store.useStore.getState()).toEqual({});
});
