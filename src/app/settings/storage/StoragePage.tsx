/*
 * Lays out the storage page: the banner for a damaged database, the storage folder, the space that
 * can be freed and the file bin. A single call of useMediaCollection feeds both the reclaimable
 * row and the bin, so a sweep or restore in one shows in the other, and its batch list tells the
 * folder section when to measure again. The rows for the app cache and the cut media load their
 * own figures and don't depend on local files.
 */
import { type ReactNode, useState } from 'react';
import { useLoader } from '@/account/useLoader';
import type { MediaTrashBatch } from '@/common/bridge/mediaGcApi';
import { formatBytes } from '@/common/formatBytes';
import { Button } from '@/kit/controls/Button';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { Banner } from '@/kit/status/Banner';
import { platformHost } from '@/platform/platformHost';
import { canReadDatabases, forceReset } from '@/projects/forceReset';
import { useOpenProject } from '@/projects/open/openProject';
import { databaseManager } from '@/storage/services';
import { saveBeforeLeaving } from '../../leaving/saveBeforeLeaving';
import { Note, Section } from '../pieces';
import shared from '../settings.module.css';
import { clearAppCache, readAppCacheSize } from './appCache';
import { useAttempt } from './attempt';
import { StorageLocation } from './StorageLocation';
import styles from './storage.module.css';
import { type MediaCollection, useMediaCollection } from './useMediaCollection';

export function StoragePage() {
  const { localFiles } = platformHost.capabilities;
  // Undo can bring back media that an open project no longer names.
  const mediaGcAvailable = useOpenProject(state => !state.project) && localFiles;
  // Called whatever the flag says, as hooks must be. While the flag is false it loads no batches,
  // and the two parts that use the collection aren't rendered.
  const collection = useMediaCollection(mediaGcAvailable);
  return (
    <>
      {databaseManager.checkFallbackMode() && <DamagedDatabase />}
      {localFiles && <StorageLocation revision={collection.trashBatches} />}
      {localFiles && <UserData />}
      <Section title="可释放空间">
        {mediaGcAvailable && <Reclaimable {...collection} />}
        {localFiles && !mediaGcAvailable && <Note>可释放空间与文件回收站请回首页 › 设置 › 存储 使用</Note>}
        <AppCache />
        <CutMedia />
      </Section>
      {mediaGcAvailable && <Trash {...collection} />}
    </>
  );
}

/**
 * All four props are required, so a row without actions passes null and one without a value passes
 * an empty string.
 */
function Row({
  label,
  value,
  actions,
  children,
}: Record<'label' | 'value' | 'actions' | 'children', ReactNode>) {
  return (
    <div className={`cx-frame ${styles.row}`}>
      <span>
        {label}
        <b>{value}</b>
      </span>
      <span className={styles.actions}>{actions}</span>
      {children}
    </div>
  );
}

/**
 * The text of the confirmation is put together from what can be found out at that moment: which
 * cuts would be lost, and whether the databases can still be read.
 */
function DamagedDatabase() {
  const { busyWith, attempt } = useAttempt();
  async function reset() {
    const { listCutsAtRisk } = await import('@/projects/cut/cutsAtRisk');
    // False when no cut is at risk, and the filter below then drops it. If the check itself fails,
    // the user is told that the losses can't be determined, instead of reading a message that
    // seems to promise none.
    const lostCuts = await listCutsAtRisk().then(
      names =>
        names.length > 0 &&
        `这些项目的剪辑没有存入项目文件，重置后会丢失：${names.map(name => `「${name}」`).join('')}`,
      () => '没有存入项目文件的剪辑重置后会丢失，目前无法确定是哪些。',
    );
    const message = [
      '将重建数据库并刷新页面，界面设置恢复默认。',
      (await canReadDatabases())
        ? '你的作品、资产库，以及主题、API Key 等重要设置会保留；已损坏、无法读取的记录会丢失。'
        : '浏览器已无法读取本机的任何数据库：其中的资产库、音乐、配音、数字人和工具箱会被清空。存成文件的项目和素材，以及主题、API Key 等重要设置会保留。',
      lostCuts,
    ]
      .filter(Boolean)
      .join('\n\n');
    if (!(await confirmDialog({ title: '重置数据库', message, confirmLabel: '重置' }))) return;
    // Nothing is reset if saveBeforeLeaving answers no. The attempt starts only after both
    // questions, so the button shows its busy state for the reset alone.
    if (await saveBeforeLeaving('不保存并重置')) await attempt('重置失败', () => forceReset());
  }
  const action = (
    <Button size="sm" variant="danger" loading={Boolean(busyWith)} onClick={reset}>
      {busyWith ? '正在重置...' : '重置数据库'}
    </Button>
  );
  return (
    <Banner variant="err" action={action}>
      <b>本地数据库已损坏</b>，当前运行在备用存储上。建议重置数据库以恢复正常功能。
    </Banner>
  );
}

/**
 * Keyed by the reason that the plan gives for a skipped folder; the text is read on directly from
 * the folder's path.
 */
const skipReasons = {
  mixed: '里有不是 Tavrel 写入的文件或子文件夹，已整个跳过',
  unreadable: '无法读取，已跳过',
  shared: '旧存储路径里的项目可能还在使用，目前无法读取那个文件夹，已跳过',
};

/**
 * The button follows the plan: it scans until a plan with files exists, then it sweeps what that
 * plan found. The hook drops the plan after a sweep, which brings the scan button back.
 */
function Reclaimable({ reclaimable: plan, isScanning, isSweeping, ...actions }: MediaCollection) {
  // An empty list if there is no plan yet or if it is blocked; the blocking reason then takes the
  // place of the general note below.
  const skipped = (!plan?.blocked && plan?.skippedDirs) || [];
  // When folders were skipped, the text speaks only of the remaining ones, because nothing is
  // known about what the skipped ones hold.
  const nothing = <span className={styles.ok}>{skipped.length > 0 && '其余目录'}没有需要释放的素材</span>;
  return (
    <Row
      label="未使用的素材"
      value={
        plan &&
        !plan.blocked &&
        (plan.files > 0 ? `${plan.files} 个文件 · ${formatBytes(plan.bytes)}` : nothing)
      }
      actions={
        plan?.files ? (
          <Button size="sm" loading={isSweeping} onClick={actions.handleSweepToTrash}>
            移入回收站
          </Button>
        ) : (
          <Button size="sm" variant="secondary" loading={isScanning} onClick={actions.handleScanReclaimable}>
            扫描可释放空间
          </Button>
        )
      }
    >
      <Note>
        {plan?.blocked ??
          '本机的项目、资产库和对话都不再使用的图片、视频与音频。先移入文件回收站，随时可以恢复。'}
      </Note>
      {skipped.map(({ dir, reason }) => (
        <Note key={dir}>
          <code>{dir}</code> {skipReasons[reason]}
        </Note>
      ))}
    </Row>
  );
}

/**
 * Declared outside the component, so the loader is given the same function on every render.
 */
const readStorageInfo = () => platformHost.media.getStorageInfo();

/** Whoever takes the storage folder to a new computer expects all of his work in it. */
function UserData() {
  // The sentence is shown at once, with the path left blank until it has loaded.
  const { data } = useLoader(readStorageInfo);
  return (
    <Note>
      音乐、配音、数字人、工具箱、AI
      对话，以及部分工具做出的图片和声音不在存储路径里，换电脑时不会随它过去。它们保存在{' '}
      <code>{data?.path}</code>
    </Note>
  );
}

function AppCache() {
  const { data: size, reload } = useLoader(readAppCacheSize);
  const { busyWith, attempt } = useAttempt();
  // clearAppCache handles the failure of a single cache itself, so the size is also read again
  // after a partial cleaning.
  const clear = () => attempt('清理应用缓存失败', () => clearAppCache().then(reload));
  return (
    <Row
      label="应用缓存"
      value={size === undefined ? '计算中…' : formatBytes(size)}
      actions={
        <Button size="sm" variant="secondary" loading={Boolean(busyWith)} onClick={clear}>
          清理
        </Button>
      }
    >
      <Note>数据库里的缩略图缓存和临时文件。不删除任何图片、视频或音频；清理后首次打开项目会慢一些。</Note>
    </Row>
  );
}

/**
 * The cut store is imported when the estimate is asked for, not together with this page.
 */
const estimateCutMedia = async () => (await import('@/projects/cut/cutProjectStore')).estimateCutMediaBytes();

function CutMedia() {
  const { data: usage } = useLoader(estimateCutMedia);
  // The row stays away while the estimate is loading as well as when there are no cut projects, so
  // it never shows a figure of zero projects.
  if (!usage?.projectCount) return null;
  return (
    <Row
      label="剪辑工程素材"
      value={`${formatBytes(usage.bytes)}（${usage.projectCount} 个工程）`}
      actions={null}
    >
      <Note>随画布项目在首页回收站彻底删除时一起释放。</Note>
    </Row>
  );
}

/**
 * Holds no state of its own: each button goes to the collection hook, which loads the batches anew
 * when the work is done. A batch is named by its id, and "all" takes the place of an id to restore
 * everything.
 */
function Trash({ trashBatches, handleRestoreTrash, handlePurgeTrash }: MediaCollection) {
  if (trashBatches.length === 0)
    return (
      <Section title="文件回收站">
        <Note>回收站是空的</Note>
      </Section>
    );
  return (
    <Section title="文件回收站">
      {trashBatches.map(batch => (
        <TrashBatchRow key={batch.batch} {...batch} onRestore={() => handleRestoreTrash(batch.batch)} />
      ))}
      <div className={shared.pair}>
        <Button variant="secondary" onClick={() => handleRestoreTrash('all')}>
          全部恢复
        </Button>
        <Button variant="danger" onClick={handlePurgeTrash}>
          立即清空
        </Button>
      </div>
      <Note>文件不会自动删除。点「立即清空」前会再次核对引用，仍在使用的文件会放回原位。</Note>
    </Section>
  );
}

/**
 * A batch that another installation moved in can be looked at here but not restored, so its
 * restore button is disabled.
 */
function TrashBatchRow({
  createdAt,
  files,
  bytes,
  sample,
  foreign,
  onRestore,
}: MediaTrashBatch & { onRestore(): void }) {
  const [isOpen, setOpen] = useState(false);
  // The last entry is falsy for a batch of one's own and is filtered out before joining, so no
  // stray dot is left at the end.
  const facts = [
    new Date(createdAt).toLocaleString('zh-CN'),
    `${files} 个文件`,
    formatBytes(bytes),
    foreign && '由另一个 Tavrel 移入',
  ];
  const actions = (
    <>
      {sample.length > 0 && (
        <Button size="sm" variant="ghost" onClick={() => setOpen(!isOpen)}>
          {isOpen ? '收起' : '查看文件'}
        </Button>
      )}
      <Button size="sm" variant="secondary" disabled={foreign} onClick={onRestore}>
        恢复
      </Button>
    </>
  );
  // The facts fill the label, hence the blank value. The sample can be shorter than the batch:
  // with 20 files and 5 sampled paths, the opened row lists 5 paths and then a line with the total
  // of 20.
  return (
    <Row label={facts.filter(Boolean).join(' · ')} value="" actions={actions}>
      {isOpen &&
        sample.map(path => (
          <Note key={path}>
            <code>{path}</code>
          </Note>
        ))}
      {isOpen && files > sample.length && <Note>…共 {files} 个</Note>}
    </Row>
  );
}
