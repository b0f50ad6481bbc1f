import { isRecord } from '@/common/isRecord';
import type { HostResult } from '@/common/results';
import { readJsonSetting, settingsKeys, writeJsonSetting } from '@/common/settings';
import { toast } from '@/kit/dialogs/toast';
import { platformHost } from '@/platform/platformHost';
import { platformMedia } from './media/platformMedia';

const readStorageSettings = () => readJsonSetting(settingsKeys.storageSettings, isRecord, {});

/** The storage root that was last known to this page; empty when there was none. */
export function readRememberedRoot(): string {
  const { rootPath } = readStorageSettings();
  return typeof rootPath === 'string' ? rootPath : '';
}

export function rememberRoot(rootPath: string): void {
  if (rootPath !== readRememberedRoot()) {
    writeJsonSetting(settingsKeys.storageSettings, { ...readStorageSettings(), rootPath });
  }
}

let toldRefusal: string | undefined;

/**
 * The folder below which media, projects and their index are written; empty when there is none. The browser edition's
 * back end takes "cloud" for it. With `ensureDefault` a user who never chose a folder gets the host's default.
 */
export async function resolveStorageRoot({ ensureDefault = false } = {}): Promise<string> {
  if (platformHost.kind === 'web') return 'cloud';
  const media = platformMedia();
  if (!media.getStorageConfig) return readRememberedRoot();

  async function adopt(rootPath: string) {
    const { success, error } = await writeStorageRoot(rootPath);
    if (success) return rootPath;
    // Many ask, and each would say it again.
    if (error !== toldRefusal) toast.error(`还没有可用的存储路径，作品暂时无法保存到本机：${error}`, 10_000);
    toldRefusal = error;
    return '';
  }

  const { success, rootPath } = await media.getStorageConfig();
  if (success && rootPath) {
    rememberRoot(rootPath);
    return rootPath;
  }
  const remembered = readRememberedRoot().trim();
  if (remembered && (await media.checkDirectory?.(remembered))?.accessible) return adopt(remembered);
  const standard = ensureDefault ? await media.getDefaultStoragePath?.() : undefined;
  return standard?.success && standard.defaultPath ? adopt(standard.defaultPath) : '';
}

type AppliedRoot = HostResult & { hasAllProjects?: boolean };

/** Later writes go below this folder. Projects are copied to it; media stay in the old one. */
export async function writeStorageRoot(rootPath: string): Promise<AppliedRoot> {
  const answer: AppliedRoot = (await platformMedia().setStorageConfig?.({ rootPath })) ?? { success: true };
  if (answer.success) rememberRoot(rootPath);
  return answer;
}
