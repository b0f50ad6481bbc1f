import { assetHashOf, toAssetUrl } from '@/common/assetUrl';
import { mapWithLimit } from '@/common/async';
import { attempt } from '@/common/attempt';
import { createLog } from '@/common/log';
import { readStoredBody } from '../../bodies/storedBody';
import { coverOf } from '../../lists/projectCover';
import type { StudioProject } from '../../records';
import { hashesOf } from '../body/addresses';
import { decodeProject } from '../body/decode';
import { latestName, type Named, readCloudNames } from '../cloudNames';
import { failure, type Progress, type ProjectStorageResult } from '../records';
import type { SyncSession } from '../session';
import { changedAt } from '../syncState';
import { listWritten, withOwnLedger } from './localCopies';

const log = createLog('projectCloudSync');

/** How long a download waits for its media; the others come in the background. */
const mediaWaitMs = 60_000;

export const backupFailed = 'PULL_BACKUP_FAILED';

export interface PullOptions {
  onProgress?: Progress;
  /** Asked before the local version is replaced, with how many media the cloud's lacks here. False leaves it as it is. */
  beforeWrite?(unresolved: number): Promise<boolean>;
  /** Makes the result a project of its own, under this name. */
  copyName?(name: string): string;
}

export interface Pulled {
  rev: number;
  savedAt: number;
  name: string;
}

const parseBody = (text: string): StudioProject | null =>
  attempt(() => readStoredBody(JSON.parse(text))) ?? null;

async function fetchMedia({ media, isRunning }: SyncSession, hashes: string[], onProgress?: Progress) {
  const deadline = Date.now() + mediaWaitMs;
  let done = 0;
  async function fetchOne(hash: string) {
    if (!isRunning() || (await media.locate(hash))) return;
    if (Date.now() > deadline) return media.background(hash);
    await media.download(hash).catch(error => {
      log.warn('素材下载失败，转后台', hash.slice(0, 12), error);
      media.background(hash);
    });
  }
  onProgress?.(0, hashes.length);
  await mapWithLimit(hashes, 4, async hash => {
    await fetchOne(hash);
    onProgress?.(++done, hashes.length);
  });
}

/** Looks among the files of the project's local version too, which the uploader may have forgotten. */
function locatorFor({ media, local, encoder }: SyncSession, localId: string) {
  let sources: Promise<Record<string, string> | undefined> | undefined;
  async function readSources() {
    const record = await local.load(localId);
    return record ? (await encoder.encode(record)).sources : undefined;
  }
  return async (hash: string) => {
    const path = await media.locate(hash);
    if (path) return path;
    sources ??= readSources().catch(error => void log.warn('算本地素材路径失败，按无处理', error));
    return (await sources)?.[hash] ?? null;
  };
}

/** Writes the cloud's version, with its media, as a project of this device. Not over one that has changed meanwhile. */
export async function pullCloudProject(
  session: SyncSession,
  localId: string,
  cloudId: string,
  { onProgress, beforeWrite, copyName }: PullOptions = {},
): Promise<ProjectStorageResult<Pulled>> {
  const { transport, local } = session;
  const before = changedAt(local.entry(localId));
  const shouldWrite = () =>
    session.isRunning() && !local.isTrashed(localId) && changedAt(local.entry(localId)) === before;

  const view = await transport.get(cloudId);
  if (!view.ok) return view;
  const { bodyKey, rev } = view.data;
  const text = await transport.readBody(bodyKey);
  if (!text.ok) return text;
  const body = parseBody(text.data);
  if (!body) return failure('BODY_CORRUPT', 422);

  const committed: Named = { name: view.data.name || body.projectName || '未命名项目' };
  const inCloud = (await readCloudNames(transport)).get(cloudId);
  const own = copyName ? undefined : local.entry(localId);
  const given = latestName(own?.metaAt ? own : undefined, inCloud) ?? committed;
  const name = copyName?.(given.name) ?? given.name;
  // The device that saved last may not have known the cover, which follows the newest picture unless somebody chose it.
  const chosen = given.coverPinned ? given.thumbnail : undefined;
  const cover = assetHashOf(chosen ?? coverOf(body.nodes) ?? '') ?? (chosen ? null : view.data.thumbnailHash);

  await fetchMedia(session, [...new Set([...(await hashesOf(body)), ...(cover ? [cover] : [])])], onProgress);
  const locate = locatorFor(session, localId);
  const { data, unresolved } = await decodeProject(body, locate);
  const thumbnail = cover ? toAssetUrl((await locate(cover)) ?? cover) : chosen;

  if (shouldWrite() && (await beforeWrite?.(unresolved.length)) === false) return failure(backupFailed);
  if (!shouldWrite()) return failure('PULL_SKIPPED');
  const content = { ...(copyName ? withOwnLedger(data) : data), projectName: name };
  await local.write(localId, content);
  if (!shouldWrite()) return failure('PULL_SKIPPED');

  const entry = listWritten(local, localId, content, {
    // Last changed is when its content was, wherever that happened.
    ...(!copyName && { metaAt: given.metaAt, lastModified: body.timestamp || Date.now() }),
    ...(thumbnail && { thumbnail }),
    coverPinned: given.coverPinned,
  });
  // Nothing is left to push, and other devices go by the index.
  if ((given.metaAt ?? 0) > (inCloud?.metaAt ?? 0)) session.index.schedule();
  return { ok: true, data: { rev, name, savedAt: changedAt(entry) } };
}
