import type { HostStorage } from './hostStorage';

export const noRootMessage = '存储路径未设置。请在设置中配置存储根目录。';

/** The root, if media may be written under it; fails with advice for the user otherwise. */
export function usableRoot(
  root: string | undefined,
  { isInsideInstallDir, getInstallDir }: Pick<HostStorage, 'isInsideInstallDir' | 'getInstallDir'>,
): string {
  if (typeof root !== 'string' || !root.trim()) throw new Error(noRootMessage);
  if (isInsideInstallDir(root)) {
    throw new Error(
      `不能将文件保存到应用安装目录！\n\n当前存储路径: ${root}\n安装目录: ${getInstallDir()}\n\n` +
        '请在设置中选择其他文件夹作为存储路径。',
    );
  }
  return root;
}
