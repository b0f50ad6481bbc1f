/*
 * Gathers the hashes asked for within a short window and sends them in requests of bounded size.
 * Callers share the open batch until its sender closes it, then each picks its own hashes out of
 * the results.
 */
import { wait } from '@/common/async';
import type { MediaKeyLookup } from './storageApi';

/** A canvas asks for its media one by one; those who ask at the same moment share their requests. */
export function batchMediaKeyLookups(
  lookUp: MediaKeyLookup,
  { windowMs = 10, maxPerRequest = 200 } = {},
): MediaKeyLookup {
  type Requests = Map<string, ReturnType<MediaKeyLookup>>;
  let open: { hashes: Set<string>; sent: Promise<Requests> } | undefined;

  async function sendLater(gathered: Set<string>): Promise<Requests> {
    await wait(windowMs);
    // Must come before the hashes are copied: one added to a closed batch would be in no request
    // and look missing.
    open = undefined;
    const hashes = [...gathered];
    const requests: Requests = new Map();
    for (let start = 0; start < hashes.length; start += maxPerRequest) {
      const part = hashes.slice(start, start + maxPerRequest);
      const request = lookUp(part);
      for (const hash of part) requests.set(hash, request);
    }
    // Waits without throwing, so a failed part rejects only for callers with a hash in it. 450
    // hashes make parts of 200, 200 and 50.
    await Promise.allSettled(new Set(requests.values()));
    return requests;
  }

  return async hashes => {
    if (hashes.length === 0) return {};
    const gathered = open?.hashes ?? new Set();
    open ??= { hashes: gathered, sent: sendLater(gathered) };
    for (const hash of hashes) gathered.add(hash);
    const requests = await open.sent;
    const found: Awaited<ReturnType<MediaKeyLookup>> = {};
    for (const hash of hashes) {
      const key = (await requests.get(hash))?.[hash];
      if (key) found[hash] = key;
    }
    return found;
  };
}
