import { randomBytes } from 'node:crypto';
import { join } from 'node:path';
import { createSerialQueue } from '@/common/async';
import type { MediaGcPlanResult, MediaTrashBatch } from '@/common/bridge/mediaGcApi';
import { createLog } from '@/common/log';
import type { MediaPlaces } from '../mediaReferences';
import type { RootPresence } from '../rootPresence';
import { diskAwayMessage, noRootMessage } from '../usableRoot';
import { type GcCandidate, isUnchanged, scanCandidateFiles, withSidecars } from './candidates';
import { namedBy, scanReferenceFolder } from './references';
import {
  findProfilesSharingRoot,
  isICloudSyncedPath,
  listOtherInstalls,
  writeInstallRecord,
} from './sharedRoot';
import { moveToTrash, purgeBatches, recallFile, restoreBatches } from './trashActions';
import {
  entryPathOf,
  listTrashBatches,
  readKeepList,
  type TrashBatch,
  totalSize,
  withSweepLock,
} from './trashFolder';

const log = createLog('media-gc');

const planLifetimeMs = 10 * 60_000;

interface MediaGcOptions {
  places(): MediaPlaces;
  presenceOf(root: string): Promise<RootPresence>;
  paths: { userData: string; documents: string };
  getInstallId(): Promise<string>;
  version: string;
  now?(): number;
}

interface StoredGcPlan {
  files: GcCandidate[];
  createdAt: number;
  rootPath: string;
  refs: unknown[];
}

const isForeign = (batch: TrashBatch, ownId: string) =>
  batch.installId !== undefined && batch.installId !== ownId;

/** Moves media that nothing names into a trash. Its first rule: do nothing unless every reference can be seen. */
export function createMediaGc({
  places,
  presenceOf,
  paths,
  getInstallId,
  version,
  now = Date.now,
}: MediaGcOptions) {
  const plans = new Map<string, StoredGcPlan>();
  const queue = createSerialQueue<'gc'>();
  /** Each step sees the disk as the last one left it, and keeps the root with which it began. */
  const inTurn =
    <Args extends unknown[], Result>(step: (at: MediaPlaces, ...args: Args) => Promise<Result>) =>
    (...args: Args) =>
      queue('gc', () => step(places(), ...args));

  const ownId = () =>
    getInstallId().catch(error => {
      log.error('installId 读取失败，回收停用:', error);
      return '';
    });

  async function touchInstallRecord({ rootPath } = places()): Promise<void> {
    const id = await ownId();
    if (rootPath && id && (await presenceOf(rootPath)) === 'there')
      await writeInstallRecord(rootPath, id, version, now()).catch(error => log.warn('登记失败:', error));
  }

  async function refusalFor({ rootPath }: MediaPlaces): Promise<string | undefined> {
    if (!rootPath) return noRootMessage;
    if ((await presenceOf(rootPath)) !== 'there') return diskAwayMessage(rootPath);
    if (isICloudSyncedPath(rootPath))
      return '存储文件夹由 iCloud 同步，其他设备可能还在使用这些素材。请先换到不同步的文件夹。';
    const id = await ownId();
    if (!id) return '无法识别本机的安装，请重启后再试。';
    const others = [
      ...(await listOtherInstalls(rootPath, id, now())),
      ...(await findProfilesSharingRoot(rootPath, paths)),
    ];
    if (others.length > 0)
      return `存储文件夹还被另一个Tavrel（${others.join('、')}）使用，无法确认哪些素材不再需要。请为本机选择独立的文件夹。`;
    return readKeepList(rootPath).then(
      () => undefined,
      error => {
        log.error('保留清单读不了，回收停用:', error);
        return '无法读取存储文件夹里的保留清单，请检查文件夹权限后再试。';
      },
    );
  }

  async function requireGuards(at: MediaPlaces): Promise<void> {
    const refusal = await refusalFor(at);
    if (refusal) throw new Error(refusal);
  }

  async function referenceTest(at: MediaPlaces, refs: readonly unknown[]) {
    const found = new Set<string>();
    await scanReferenceFolder(join(at.rootPath, 'projects'), '项目', found);
    await scanReferenceFolder(join(paths.userData, 'conversations'), '对话', found);
    return namedBy([...found, ...refs], at);
  }

  async function plan(at: MediaPlaces, refs: unknown, scope?: unknown): Promise<MediaGcPlanResult> {
    const scoped = scope !== undefined && scope !== null;
    const nothing = { token: '', files: 0, bytes: 0, skippedDirs: [], scoped };
    await touchInstallRecord(at);
    const blocked = await refusalFor(at);
    if (blocked) return { ...nothing, blocked };
    if (!Array.isArray(refs)) throw new Error('没有收到引用清单，本次不清理');
    if (scoped && !(Array.isArray(scope) && scope.length > 0)) return nothing;

    const isNamed = await referenceTest(at, refs);
    const isInScope = Array.isArray(scope) ? namedBy(scope, at) : () => true;
    const kept = new Set<unknown>(await readKeepList(at.rootPath));
    const { files: all, skippedDirs } = await scanCandidateFiles(at, now());
    const unused = all.filter(({ abs }) => !isNamed(abs) && !kept.has(entryPathOf(abs, at)));
    const files = withSidecars(unused, ({ abs }) => isInScope(abs));

    for (const [token, { createdAt }] of plans) if (now() - createdAt > planLifetimeMs) plans.delete(token);
    const token = randomBytes(12).toString('hex');
    plans.set(token, { files, createdAt: now(), rootPath: at.rootPath, refs });
    return { token, files: files.length, bytes: totalSize(files), skippedDirs, scoped };
  }

  async function sweep(at: MediaPlaces, token: string, refs?: unknown) {
    const stored = plans.get(token);
    if (!stored || stored.rootPath !== at.rootPath || now() - stored.createdAt > planLifetimeMs) {
      plans.delete(token);
      throw new Error('plan 已过期，请重新扫描');
    }
    await requireGuards(at);
    return withSweepLock(at.rootPath, now(), async () => {
      plans.delete(token);
      const isNamed = await referenceTest(at, Array.isArray(refs) ? refs : stored.refs);
      const still: GcCandidate[] = [];
      for (const file of stored.files) if (!isNamed(file.abs) && (await isUnchanged(file))) still.push(file);
      return moveToTrash(
        withSidecars(still, () => true),
        at,
        await ownId(),
        now(),
      );
    });
  }

  async function readTrash({ rootPath }: MediaPlaces) {
    const id = await ownId();
    const batches = rootPath ? await listTrashBatches(rootPath) : [];
    return batches.map(batch => ({ ...batch, foreign: isForeign(batch, id) }));
  }

  async function list(at: MediaPlaces): Promise<MediaTrashBatch[]> {
    return (await readTrash(at)).map(({ batch, createdAt, bytes, foreign, entries }) => {
      const sample = entries.slice(0, 20).flatMap(entry => (typeof entry?.rel === 'string' ? entry.rel : []));
      return { batch, createdAt, bytes, foreign, files: entries.length, sample };
    });
  }

  async function restore(at: MediaPlaces, name: string) {
    if (at.rootPath) await requireGuards(at);
    const asked = (await readTrash(at)).filter(({ batch }) => name === 'all' || batch === name);
    const result = await restoreBatches(
      asked.filter(({ foreign }) => !foreign),
      at,
    );
    return name !== 'all' && asked[0]?.foreign ? { ...result, skipped: asked[0].entries.length } : result;
  }

  async function purge(at: MediaPlaces, name: string, refs: unknown) {
    if (name !== 'all') throw new Error('只支持清空全部');
    if (!Array.isArray(refs)) throw new Error('没有收到引用清单，本次不清空');
    if (at.rootPath) await requireGuards(at);
    const own = (await readTrash(at)).filter(({ foreign }) => !foreign);
    if (own.length === 0) return purgeBatches([], at, () => true);
    const isNamed = await referenceTest(at, refs);
    return withSweepLock(at.rootPath, now(), () => purgeBatches(own, at, isNamed));
  }

  return {
    recallFile,
    touchInstallRecord: inTurn(touchInstallRecord),
    plan: inTurn(plan),
    sweep: inTurn(sweep),
    list: inTurn(list),
    restore: inTurn(restore),
    purge: inTurn(purge),
  };
}

export type MediaGc = ReturnType<typeof createMediaGc>;
