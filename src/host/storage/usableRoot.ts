import { diskAwayMessage, noRootMessage } from '@/common/rootProblems';
import type { HostStorage } from './hostStorage';

/** Fails while the disk of the storage root is away. */
export async function requireRootDisk(
  root: string,
  { presenceOf }: Pick<HostStorage, 'presenceOf'>,
): Promise<void> {
  if ((await presenceOf(root)) !== 'there') throw new Error(diskAwayMessage(root));
}

/** The root, if it may be one; fails with advice for the user otherwise. */
export function permittedRoot(
  root: string | undefined,
  storage: Pick<HostStorage, 'isInsideInstallDir' | 'getInstallDir'>,
): string {
  if (typeof root !== 'string' || !root.trim()) throw new Error(noRootMessage);
  if (storage.isInsideInstallDir(root)) {
    throw new Error(
      `不能将文件保存到应用安装目录！\n\n当前存储路径: ${root}\n安装目录: ${storage.getInstallDir()}\n\n` +
        '请在设置中选择其他文件夹作为存储路径。',
    );
  }
  return root;
}

/** The root, if media can be written under it now; fails with advice for the user otherwise. */
export async function usableRoot(
  root: string | undefined,
  storage: Pick<HostStorage, 'isInsideInstallDir' | 'getInstallDir' | 'presenceOf'>,
): Promise<string> {
  const permitted = permittedRoot(root, storage);
  await requireRootDisk(permitted, storage);
  return permitted;
}
