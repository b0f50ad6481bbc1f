/*
 * Sends a beat at once and then every 30 s while the page is visible, and keeps the peers from the
 * latest answer for its subscribers. Mode and last edit are only stored between beats and travel
 * with the next one. Stopping is final: later beats answer 'failed' without a request.
 */
import { createListeners } from '@/common/listeners';
import type { PresenceMode, PresencePeer } from './peers';

const tickMs = 30_000;
/** The user waits for the first answer. */
const firstBeatMs = 3000;
const peersLastMs = 90_000;
/** An edit after such a pause is news to the others. */
const editSpacingMs = 60_000;

export type BeatResult = PresencePeer[] | 'failed' | 'unsupported';

export interface PresenceRequests {
  beat(
    cloudId: string,
    state: { mode: PresenceMode; lastEditAt: number | null },
    timeoutMs?: number,
  ): Promise<BeatResult>;
  leave(cloudId: string): Promise<unknown>;
}

export type PresenceSession = ReturnType<typeof openPresenceSession>;

/** Tells the account's other devices that this one has a project open, and learns of them. */
export function openPresenceSession(
  { cloudProjectId, mode }: { cloudProjectId: string; mode: PresenceMode },
  { beat, leave, visible }: PresenceRequests & { visible(): boolean },
) {
  const listeners = createListeners();
  let peers: readonly PresencePeer[] = [];
  let lastEditAt: number | null = null;
  let heardAt = 0;
  let beats = 0;
  let isStopped = false;

  function setPeers(others: readonly PresencePeer[]) {
    peers = others;
    listeners.call();
  }

  function stop() {
    isStopped = true;
    clearInterval(timer);
  }

  async function send(timeoutMs?: number): Promise<BeatResult> {
    if (isStopped) return 'failed';
    // Only the newest beat may change the peers. If beat 1 answers after beat 2 has gone out, its
    // caller still gets the result, but the list stays as it is.
    const own = ++beats;
    const result = await beat(cloudProjectId, { mode, lastEditAt }, timeoutMs);
    if (own !== beats || isStopped) return result;
    if (result === 'unsupported') stop();
    else if (result !== 'failed') {
      heardAt = Date.now();
      setPeers(result);
    } else if (Date.now() - heardAt > peersLastMs) setPeers([]);
    return result;
  }

  const beatIfVisible = () => void (visible() && send());
  const timer = setInterval(beatIfVisible, tickMs);

  return {
    /** The first beat. */
    opened: send(firstBeatMs),
    peers: () => peers,
    subscribe: listeners.add,
    refresh: () => send(),
    onVisibility: beatIfVisible,
    setMode(next: PresenceMode) {
      mode = next;
    },
    noteEdit(at: number) {
      // Measured from the previous edit, not from the last beat: edits at 0, 50 and 100 s send one
      // beat, at 0, while the others wait for the timer.
      const isNews = lastEditAt === null || at - lastEditAt > editSpacingMs;
      lastEditAt = at;
      if (isNews) beatIfVisible();
    },
    close() {
      // This must come before `stop`, which sets the flag. A second call therefore sends no second
      // leave.
      if (!isStopped) void leave(cloudProjectId);
      stop();
    },
  };
}
