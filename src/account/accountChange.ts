import { createListeners } from '@/common/listeners';
import { useAuthState } from './authState';

const resets = createListeners();
let owner: number | undefined;

function follow({ currentUser }: { currentUser: { apiId: number } | undefined }) {
  const next = currentUser?.apiId;
  // Whoever logs in again finds everything as it was.
  if (next === undefined || next === owner) return;
  const isOther = owner !== undefined;
  owner = next;
  if (isOther) resets.call();
}

/** What the page keeps for one account goes when another one takes its place. */
export function resetWithAccount(reset: () => void): void {
  if (resets.isEmpty()) {
    follow(useAuthState.getState());
    useAuthState.subscribe(follow);
  }
  resets.add(reset);
}
