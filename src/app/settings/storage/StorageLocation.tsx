import { useCallback, useState } from 'react';
import { useApiConfigStore } from '@/account/apiConfig';
import { useLoader } from '@/account/useLoader';
import { formatBytes } from '@/common/formatBytes';
import { mediaFolders } from '@/common/mediaFolders';
import { Button } from '@/kit/controls/Button';
import { TextField } from '@/kit/controls/TextField';
import { toast } from '@/kit/dialogs/toast';
import { platformHost } from '@/platform/platformHost';
import { flushProjects } from '@/projects/flushing';
import { copyProjectsToNewRoot } from '@/projects/maintenance/startMaintenance';
import { platformMedia } from '@/storage/media/platformMedia';
import { writeStorageRoot } from '@/storage/storageRoot';
import { Note, Section } from '../pieces';
import styles from '../settings.module.css';
import { useAttempt } from './attempt';

/** Whole names count: "Tavrel-data" doesn't lie in "Tavrel". */
const liesIn = (folder: string, path: string) =>
  `${path}/`.replaceAll('\\', '/').startsWith(`${folder}/`.replaceAll('\\', '/'));

/** Who misses it may delete what his projects still use. */
const untilSeen = { id: 'storage-root', duration: Number.POSITIVE_INFINITY };

async function applyRoot(path: string): Promise<void> {
  if (!path) return toast.error('存储路径不能为空');
  // The host refuses it too, in fewer words.
  const installDir = (await platformHost.media.getAppInstallDir().catch(() => undefined))?.installDir;
  if (installDir && liesIn(installDir, path))
    return toast.error(`存储路径不能设置为应用安装目录（${installDir}）。请选择其他文件夹。`, 5000);
  await flushProjects();
  const { success, error, hasAllProjects } = await writeStorageRoot(path);
  if (!success) {
    const refusal = `存储路径已更新到前端，但主进程同步失败: ${error || '未知错误'}`;
    return toast.error(`${refusal}。仍在使用原来的文件夹。`, 5000);
  }
  useApiConfigStore.setState({ storageRootPath: path });
  // After a damaged database the projects are read from here.
  if ((await copyProjectsToNewRoot()) && hasAllProjects !== false)
    toast.success('存储路径已应用，项目已复制过去，原有素材仍在旧文件夹里，请勿删除', untilSeen);
  else toast.warning('存储路径已应用，但部分项目未能复制到新文件夹。请保留旧文件夹。', untilSeen);
}

async function measure(path: string): Promise<number> {
  const { success, size } = await platformHost.media.getDirectorySize(path);
  return success ? size : Number.NaN;
}

const measureMedia = async (root: string) =>
  (await Promise.all(mediaFolders.map(name => measure(`${root}/${name}`))))
    .filter(size => size > 0)
    .reduce((sum, size) => sum + size, 0);

/** Nothing while it is measured. `revision` changes when files have come or gone. */
function useSize(path: string, read: typeof measure, revision: unknown): number | undefined {
  // biome-ignore lint/correctness/useExhaustiveDependencies: the revision only says when to measure again
  const load = useCallback(() => read(path).catch(() => Number.NaN), [path, read, revision]);
  const { data, loading } = useLoader(load);
  return loading ? undefined : data;
}

/** Media stay where they were made, and projects go on using them there. Its file bin is shown nowhere else. */
function FormerRoot({ path, revision }: { path: string; revision: unknown }) {
  const media = useSize(path, measureMedia, revision);
  const bin = `${path}/.trash`;
  const binSize = useSize(bin, measure, revision);
  return (
    <>
      {!!media && (
        <Note>
          旧文件夹 <code>{path}</code>：{formatBytes(media)}{' '}
          素材仍在使用，请勿删除。要搬走，请先把其中的素材文件夹复制到新的存储路径
        </Note>
      )}
      {!!binSize && (
        <Note>
          旧文件夹的文件回收站 <code>{bin}</code>：{formatBytes(binSize)}，不再需要时可以直接删除
        </Note>
      )}
    </>
  );
}

function useFormerRoots(root: string): readonly string[] {
  // biome-ignore lint/correctness/useExhaustiveDependencies: another root makes the last one a former one
  const load = useCallback(() => platformHost.media.getStorageConfig(), [root]);
  return useLoader(load).data?.formerRoots ?? [];
}

export function StorageLocation({ revision }: { revision: unknown }) {
  const root = useApiConfigStore(state => state.storageRootPath);
  const [typed, setTyped] = useState<string>();
  const [browsed, setBrowsed] = useState<string>();
  const { attempt } = useAttempt();
  const path = (typed ?? root).trim();
  const size = useSize(browsed === path ? path : root, measure, revision);
  const formerRoots = useFormerRoots(root);

  // The choice only fills the field: under another root the host wouldn't find the media that are named by their hash.
  async function browse() {
    if (!platformMedia().selectFolder)
      return toast.warning('请在 Tavrel 的窗口中选择文件夹，或在这里输入路径');
    const folder = await platformHost.media.selectFolder();
    if (!folder) return toast.info('未选择文件夹。如取消可重新选择；如未看到对话框请检查命令行错误。');
    setTyped(folder);
    setBrowsed(folder);
  }
  /** Whatever comes of it, the field then has the path in use. */
  const apply = () => applyRoot(path).finally(() => setTyped(undefined));
  async function openFolder() {
    if (!path) return toast.warning('请先设置存储路径');
    const { success, error } = await platformHost.media.openFileLocation(path);
    if (!success) throw new Error(error);
  }

  return (
    <Section
      title={
        <>
          存储位置
          <span className={`${styles.note} ${styles.end}`}>
            已用 {size === undefined ? '计算中…' : Number.isNaN(size) ? '—' : formatBytes(size)}
          </span>
        </>
      }
    >
      <TextField
        className={styles.mono}
        aria-label="存储路径"
        placeholder={platformHost.shell.platform === 'win32' ? '例如: D:\\Tavrel' : '例如: /home/me/Tavrel'}
        value={typed ?? root}
        onChange={setTyped}
      />
      <div className="cx-row">
        <Button variant="secondary" onClick={() => attempt('选择文件夹失败', browse)}>
          浏览
        </Button>
        <Button variant="secondary" onClick={() => attempt('打开文件夹失败', openFolder)}>
          打开存储文件夹
        </Button>
        <Button className={styles.end} onClick={() => attempt('存储路径未更改', apply)}>
          应用路径
        </Button>
      </div>
      <Note>请勿将存储路径设置为应用安装目录，建议选择独立文件夹。</Note>
      {formerRoots.map(path => (
        <FormerRoot key={path} path={path} revision={revision} />
      ))}
    </Section>
  );
}
