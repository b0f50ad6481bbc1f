import { assetHashOf } from '@/common/assetUrl';
import { createLog } from '@/common/log';
import { platformHost } from '@/platform/platformHost';
import { cloudSync } from '../../cloudSync';
import { libraryManager } from '../../services';

const log = createLog('assetLibrary');

const batchSize = 200;
const slowEvery = 5;
/** A large film may take some sweeps to arrive. */
const patience = 4;

interface PresenceProbe {
  hash: string;
  /** Asked for in every fifth sweep only. */
  slow: boolean;
  onPresent(): void;
  /** The medium's device has given it up, or must be off, so long has nothing come. */
  onLeftBehind?(): void;
}

/** The probes of one interval share a timer and their queries. */
interface PresenceProbeGroup {
  probes: Set<PresenceProbe>;
  timer: ReturnType<typeof setInterval>;
  tick: number;
}

interface Collaborators {
  inCloud(hashes: string[]): Promise<string[]>;
  /** The media whose device has told that it can't upload them. */
  givenUp(): Promise<ReadonlySet<string>>;
  /** New library items are a sign that their media have arrived too. */
  onLibraryApplied(listener: () => void): unknown;
}

/** Asks the cloud, in batches, whether the media that views wait for have arrived. */
export function createCloudPresence({ inCloud, givenUp, onLibraryApplied }: Collaborators) {
  const groups = new Map<number, PresenceProbeGroup>();
  const backOff = new Map<string, { hits: number; nextAt: number }>();
  let absent = new Set<string>();
  let failed: ReadonlySet<string> = new Set();
  /** In how many sweeps in a row each medium wasn't there. */
  const misses = new Map<string, number>();
  let followsLibrary = false;

  /** Asks which media are there. Those of a failed question count neither as present nor as missed. */
  async function findPresent(hashes: string[]): Promise<Set<string>> {
    async function ask(batch: string[]): Promise<string[]> {
      try {
        const found = new Set(await inCloud(batch));
        for (const hash of batch) {
          if (found.has(hash)) misses.delete(hash);
          else misses.set(hash, (misses.get(hash) ?? 0) + 1);
        }
        return [...found];
      } catch (error) {
        log.info('批量探测素材失败，下一轮再试', error);
        return [];
      }
    }
    const batches = Array.from({ length: Math.ceil(hashes.length / batchSize) }, (_, index) =>
      ask(hashes.slice(index * batchSize, (index + 1) * batchSize)),
    );
    return new Set((await Promise.all(batches)).flat());
  }

  const isLeftBehind = (hash: string) => (misses.get(hash) ?? 0) >= patience;
  const hasFailedUpload = (hash: string) => absent.has(hash) && failed.has(hash);

  /** A medium that is in the cloud and still can't be shown must not be fetched again and again. */
  function passesBackOff(hash: string, seen?: Set<string>): boolean {
    if (seen?.has(hash)) return true;
    const record = backOff.get(hash);
    if (!seen && record && Date.now() < record.nextAt) return false;
    seen?.add(hash);
    const hits = (record?.hits ?? 0) + 1;
    backOff.set(hash, { hits, nextAt: Date.now() + Math.min(600_000, 30_000 * 2 ** hits) });
    return true;
  }

  /** With `seen` the sweep is forced; groups that are forced together share it. */
  async function runPresenceSweep(group: PresenceProbeGroup, seen?: Set<string>) {
    group.tick += 1;
    const due = [...group.probes].filter(({ slow }) => seen || !slow || group.tick % slowEvery === 0);
    const hashes = [...new Set(due.map(probe => probe.hash))];
    if (hashes.length === 0) return;
    const present = await findPresent(hashes);
    absent = new Set(hashes.filter(hash => !present.has(hash)));
    if (absent.size > 0) failed = await givenUp().catch(() => failed);
    const passed = new Set(hashes.filter(hash => present.has(hash) && passesBackOff(hash, seen)));
    for (const probe of due) {
      if (!group.probes.has(probe)) continue;
      if (passed.has(probe.hash)) probe.onPresent();
      else if (isLeftBehind(probe.hash) || hasFailedUpload(probe.hash)) probe.onLeftBehind?.();
    }
  }

  function sweepAll() {
    const seen = new Set<string>();
    for (const group of groups.values()) void runPresenceSweep(group, seen);
  }

  function startGroup(retryMs: number): PresenceProbeGroup {
    const group: PresenceProbeGroup = {
      probes: new Set(),
      timer: setInterval(() => runPresenceSweep(group), retryMs),
      tick: 0,
    };
    groups.set(retryMs, group);
    return group;
  }

  const isWatched = (hash: string) =>
    [...groups.values()].some(({ probes }) => [...probes].some(probe => probe.hash === hash));

  return {
    /** Whether the last sweep didn't find it. */
    isAbsentFromCloud: (hash: string) => absent.has(hash),

    /** Whether it lies on another device only, as far as one can tell. */
    isLeftBehind,

    /** Whether its device has given up sending it. */
    hasFailedUpload,

    /** Answers how to stop watching. */
    watchCloudPresence({ retryMs, ...probe }: PresenceProbe & { retryMs: number }): () => void {
      if (!followsLibrary) onLibraryApplied(sweepAll);
      followsLibrary = true;
      const group = groups.get(retryMs) ?? startGroup(retryMs);
      group.probes.add(probe);
      return () => {
        if (!group.probes.delete(probe)) return;
        if (!isWatched(probe.hash)) backOff.delete(probe.hash);
        if (group.probes.size > 0) return;
        clearInterval(group.timer);
        groups.delete(retryMs);
      };
    },
  };
}

/** A device tells it with the library's record of the medium. */
async function uploadsGivenUp(): Promise<ReadonlySet<string>> {
  const items = await libraryManager.listRaw();
  return new Set(
    items.flatMap(({ url, mediaState }) => (mediaState === 'upload-failed' && assetHashOf(url)) || []),
  );
}

export const { watchCloudPresence, isAbsentFromCloud, isLeftBehind, hasFailedUpload } = createCloudPresence({
  inCloud: async hashes => [...(await platformHost.cloudMedia.inCloud(hashes))],
  givenUp: uploadsGivenUp,
  onLibraryApplied: listener => cloudSync.onApplied(store => store === 'library' && listener()),
});
