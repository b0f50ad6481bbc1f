/*
 * Merges the account's pushed projects into the index stored in the cloud. Each call to schedule
 * restarts one timer; when it fires, or flush comes first, a merge is chained behind any that is
 * under way, so two never interleave their read and write. A failed merge is logged and waits for
 * the next schedule.
 */
import { toAssetUrl } from '@/common/assetUrl';
import { createLog } from '@/common/log';
import {
  buildProjectsIndex,
  isNewerIndex,
  mergeProjectsIndex,
  parseProjectsIndex,
} from '@/storage/projects/projectsIndex';
import type { ProjectListEntry } from '@/storage/projects/records';
import type { ProjectCloudLink } from '../records';
import type { SyncCollaborators } from '../session';

const log = createLog('projectCloudSync');
const pauseMs = 30_000;

interface CloudIndexOptions extends Pick<SyncCollaborators, 'local' | 'encoder' | 'transport'> {
  ownLinks(): Promise<[id: string, link: ProjectCloudLink][]>;
}

/** The list of projects in the cloud, which the browser edition shows as its home. */
export function createCloudIndex({ ownLinks, local, encoder, transport }: CloudIndexOptions) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  // Set only after the cloud took the entries, so a failed merge isn't mistaken for a finished
  // one.
  let written: string | undefined;
  let merging = Promise.resolve();

  async function pushedEntries(): Promise<ProjectListEntry[]> {
    const entries: ProjectListEntry[] = [];
    for (const [id, { cloudId, rev }] of await ownLinks()) {
      const entry = rev > 0 && local.entry(id);
      if (!entry) continue;
      const cover = await encoder.thumbnailHash(entry.thumbnail);
      // Other devices know the project by its cloud id and the cover by its hash.
      entries.push({ ...entry, id: cloudId, thumbnail: cover ? toAssetUrl(cover) : undefined });
    }
    return entries;
  }

  async function merge() {
    const own = buildProjectsIndex(await pushedEntries(), [], []);
    const text = JSON.stringify(own);
    if (text === written) return;
    const stored = await transport.getIndex();
    if (!stored.ok) throw new Error(stored.code);
    const item = stored.data.items.find(({ id }) => id === 'index');
    const known = item && parseProjectsIndex(JSON.stringify(item.body));
    // A newer studio may have written the index.
    if (item && (!known || isNewerIndex(known))) return;
    const answer = await transport.putIndex(known ? mergeProjectsIndex(known, own) : own);
    if (!answer.ok) throw new Error(answer.code);
    written = text;
  }

  function stop() {
    clearTimeout(timer);
    timer = undefined;
  }

  /** Writes what waits for its pause. Also waits for a write that is under way. */
  function flush(): Promise<void> {
    // A timer that has just fired still has its id here, so its own call passes this test. The
    // catch keeps the chain resolved, or one failure would block later merges.
    if (timer !== undefined)
      merging = merging.then(merge).catch(error => log.warn('云端清单合并失败', error));
    stop();
    return merging;
  }

  return {
    flush,
    schedule() {
      clearTimeout(timer);
      timer = setTimeout(flush, pauseMs);
    },
    stop,
  };
}
