import { createListeners } from '@/common/listeners';
import { useAuthState } from './authState';

const resets = createListeners();
let owner: number | undefined;

function follow({ currentUser }: { currentUser: { apiId: number } | undefined }) {
  const next = currentUser?.apiId;
  // The same account logs in again and finds everything as it was.
  if (next === undefined || next === owner) return;
  const isOther = owner !== undefined;
  owner = next;
  if (isOther) resets.call();
}

/** Has a store emptied when another account takes the place of the one it was filled for. */
export function resetWithAccount(reset: () => void): void {
  if (resets.isEmpty()) {
    follow(useAuthState.getState());
    useAuthState.subscribe(follow);
  }
  resets.add(reset);
}
