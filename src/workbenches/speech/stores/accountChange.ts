import { useAuthState } from '@/account/authState';

const resets = new Set<() => void>();
let owner: number | undefined;

function follow({ currentUser }: { currentUser: { apiId: number } | undefined }) {
  const next = currentUser?.apiId;
  // Whoever logs in again finds everything as it was.
  if (next === undefined || next === owner) return;
  const isOther = owner !== undefined;
  owner = next;
  if (isOther) for (const reset of resets) reset();
}

/** What the page keeps for one account goes when another one takes its place. */
export function resetWithAccount(reset: () => void): void {
  if (resets.size === 0) {
    follow(useAuthState.getState());
    useAuthState.subscribe(follow);
  }
  resets.add(reset);
}
