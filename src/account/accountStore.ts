import { create, type StoreApi, type UseBoundStore } from 'zustand';
import { useAuthState } from './authState';

export interface AccountStore<State> {
  useStore: UseBoundStore<StoreApi<State>>;
  /**
   * Taken before a request, to write its answer with. Once the account has changed it writes nothing and answers false.
   */
  writer(): (patch: Partial<State>) => boolean;
  /** As `writer`, and silenced by the next `latestWriter` too: a slow answer never replaces a newer one. */
  latestWriter(): (patch: Partial<State>) => boolean;
}

/** A page-wide store of what belongs to the logged-in account. It begins anew when somebody else, or nobody, is. */
export function createAccountStore<State extends object>(initial: State): AccountStore<State> {
  const useStore = create<State>()(() => initial);
  let logins = 0;
  let requests = 0;
  useAuthState.subscribe((now, before) => {
    if (now.currentUser?.apiId === before.currentUser?.apiId) return;
    logins++;
    useStore.setState(initial, true);
  });

  function writer() {
    const login = logins;
    return (patch: Partial<State>) => {
      if (login === logins) useStore.setState(patch);
      return login === logins;
    };
  }
  return {
    useStore,
    writer,
    latestWriter() {
      const write = writer();
      const request = ++requests;
      return patch => request === requests && write(patch);
    },
  };
}
