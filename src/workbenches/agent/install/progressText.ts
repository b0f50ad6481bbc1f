/*
 * Puts the installation's progress into words and numbers for the panel and the banner. Unusable
 * sizes lead to no percentage or to `0 MB`, never to `NaN` on the screen.
 */
import type { RuntimeInstallProgress } from '@/common/agent/records';

/** How much of the download is there; nothing while its size isn't known. */
export function installPercent({
  receivedBytes,
  totalBytes,
}: Pick<RuntimeInstallProgress, 'receivedBytes' | 'totalBytes'>): number | null {
  // 50 of 100 bytes give 50. A total of 0 gives NaN or Infinity here, which the check below turns
  // into null.
  const percent = Math.round((receivedBytes / totalBytes) * 100);
  return totalBytes > 0 && Number.isFinite(totalBytes) && Number.isFinite(percent)
    ? Math.min(100, Math.max(0, percent))
    : null;
}

const stageTexts: Record<RuntimeInstallProgress['stage'], string> = {
  manifest: '正在获取版本信息',
  space: '正在检查磁盘空间',
  downloading: '正在下载运行时',
  verifying: '正在校验完整性',
  extracting: '正在解压运行时',
  smoke: '正在做启动自检',
  done: '安装完成',
};

export function installStageText(progress: RuntimeInstallProgress): string {
  // The byte counts describe the download, so other stages get no percentage.
  const percent = progress.stage === 'downloading' ? installPercent(progress) : null;
  return stageTexts[progress.stage] + (percent === null ? '' : ` ${percent}%`);
}

/**
 * Counts 1024 × 1024 bytes as a megabyte and rounds to whole ones: 1,500,000 bytes are `1 MB`,
 * 400,000 are `0 MB`.
 */
export const formatMegabytes = (bytes: number): string =>
  `${Number.isFinite(bytes) && bytes > 0 ? Math.round(bytes / 1_048_576) : 0} MB`;
