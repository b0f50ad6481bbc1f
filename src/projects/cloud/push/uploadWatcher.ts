/*
 * Polls the upload queue while pushes have media under way. `track` adds a project's hashes to
 * `tracked` and arms a single timer; each check then either shows progress or, once the queue is
 * empty, ends every tracked project. A project ends as synced, or as failed with a fresh push
 * behind it.
 */
import { createLog } from '@/common/log';
import type { SyncSession } from '../session';
import { mediaUploadFailed } from '../syncState';

const log = createLog('projectCloudSync');
const checkMs = 15_000;

/** Follows the media that pushes have left behind, until the cloud holds them or they are given up. */
export function createUploadWatcher(session: SyncSession, pushNow: (id: string) => Promise<void>) {
  const { media, links, setStatus, isUploading } = session;
  let tracked = new Map<string, string[]>();
  let timer: ReturnType<typeof setTimeout> | undefined;

  function arm() {
    // `??=` keeps a timer that is already set, so new media don't postpone the check. `check`
    // clears `timer` only at its end, so a `track` during a check can't start a second one.
    if (tracked.size > 0 && session.isRunning()) timer ??= setTimeout(check, checkMs);
  }

  async function showProgress(id: string, hashes: string[]) {
    const { size: done } = await media.inCloud(hashes);
    // Compared by identity: `track` stores a new array and `finishAll` a new map, so an answer for
    // an older list is dropped.
    if (tracked.get(id) === hashes && isUploading(id)) {
      setStatus(id, { status: 'uploading', count: hashes.length, done });
    }
  }

  async function countFailed(hashes: string[]): Promise<number> {
    let count = 0;
    for (const hash of hashes) {
      const failure = await media
        .uploadFailed(hash)
        .catch(error => log.warn('查素材上传结果失败', hash.slice(0, 12), error));
      if (failure) count++;
    }
    return count;
  }

  /** True when media of the project were given up. */
  async function finish(id: string, hashes: string[]): Promise<boolean> {
    const count = await countFailed(hashes);
    // A push may have tracked the project again during the count. The stored list and the status
    // then belong to that round and stay untouched.
    if (tracked.has(id) || !session.isRunning()) return false;
    await links.patch(id, { uploadingHashes: undefined }).catch(error => log.warn('清待传素材清单', error));
    if (count === 0) {
      if (isUploading(id)) setStatus(id, { status: 'synced' }, { isFinal: true });
      return false;
    }
    if (isUploading(id)) setStatus(id, { status: 'failed', error: mediaUploadFailed, count });
    // Other devices would wait for these media for ever: the next push names them as local ones.
    await links.patch(id, { lastError: mediaUploadFailed, localSavedAtAtSync: -1 }).then(
      () => void pushNow(id),
      error => log.warn('记素材上传失败', error),
    );
    return true;
  }

  async function finishAll() {
    const ended = tracked;
    // Swapped before the first await, so media tracked meanwhile land in the new map and wait for
    // the next round.
    tracked = new Map();
    let failed = 0;
    for (const [id, hashes] of ended) if (await finish(id, hashes)) failed++;
    if (failed > 0) session.toast.warning(`${failed} 个项目有素材没能上传，其他设备看不到这些素材`);
  }

  async function check() {
    try {
      // The count covers the whole queue, so no project ends while another one's media still wait.
      if ((await media.pendingUploads()) === 0) await finishAll();
      else {
        for (const [id, hashes] of tracked) {
          await showProgress(id, hashes).catch(error => log.warn('查素材上传进度出错', id, error));
        }
      }
    } catch (error) {
      log.warn('查上传队列失败，下一轮再看', error);
    }
    timer = undefined;
    arm();
  }

  return {
    track(id: string, hashes: string[]) {
      // ['a', 'b'] followed by ['b', 'c'] gives ['a', 'b', 'c'], so the count shown is 3 and not
      // 4.
      tracked.set(id, [...new Set([...(tracked.get(id) ?? []), ...hashes])]);
      arm();
    },
    stop: () => clearTimeout(timer),
  };
}
