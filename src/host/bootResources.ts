import { join } from 'node:path';

/** The studio's own page, without which there is nothing to show. */
export const applicationFile = 'app/dist/pages/index.html';

const companions: Partial<Record<string, readonly string[]>> = {
  win32: ['ffmpeg.exe', 'yt-dlp.exe'],
  darwin: ['ffmpeg', 'yt-dlp'],
};

export interface BootResourceReport {
  severity: 'ok' | 'degraded' | 'fatal';
  /** Relative names, the application's file first. */
  missing: string[];
}

export interface BootResources {
  resourcesPath: string;
  platform: string;
  isPackaged: boolean;
  exists(path: string): boolean;
}

/** Finds the files that virus scanners and broken updates have taken out of an installation. */
export function checkBootResources(resources: BootResources): BootResourceReport {
  const { resourcesPath, platform, isPackaged, exists } = resources;
  if (!isPackaged) return { severity: 'ok', missing: [] };
  const isMissing = (name: string) => {
    try {
      return !exists(join(resourcesPath, name));
    } catch {
      return true;
    }
  };
  const programs = (companions[platform] ?? []).map(name => `externals/${name}`);
  const missing = [applicationFile, ...programs].filter(isMissing);
  if (missing.length === 0) return { severity: 'ok', missing };
  return { severity: missing[0] === applicationFile ? 'fatal' : 'degraded', missing };
}

const bootErrorTitle = '安装目录不完整';

function bootErrorText(missing: readonly string[]): string {
  return [
    '应用的核心文件缺失，无法启动。',
    '这通常是安全软件误删或安装/升级未完成导致的。',
    '建议：先把安装目录加入安全软件白名单，然后重新下载安装包完整安装一次。',
    `缺失：${missing.join(', ')}`,
  ].join('\n\n');
}

export interface BootCheckReporters {
  log(level: 'error' | 'warn', tag: string, message: string): void;
  /** Answers when the user has closed it. */
  showErrorBox(title: string, text: string): Promise<void>;
}

/** Start-up goes on whatever this finds. */
export async function runBootResourceCheck(
  resources: BootResources,
  { log, showErrorBox }: BootCheckReporters,
): Promise<void> {
  try {
    const { severity, missing } = checkBootResources(resources);
    if (severity === 'ok') return;
    const line = `[bootResourceCheck] severity=${severity} missing=${missing.join(', ') || '(none)'}`;
    log(severity === 'fatal' ? 'error' : 'warn', 'boot-resource', line);
    if (severity === 'fatal') await showErrorBox(bootErrorTitle, bootErrorText(missing));
  } catch (error) {
    console.error('[bootResourceCheck] 自检自身失败：', error);
  }
}
