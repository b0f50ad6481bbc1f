import { createLog } from '@/common/log';
import { readSetting, removeSetting, settingsKeys, writeSetting } from '@/common/settings';
import { yieldToPage } from '@/common/yieldToPage';
import { platformHost } from '@/platform/platformHost';
import { platformMedia } from '@/storage/media/platformMedia';
import { resolveStorageRoot } from '@/storage/storageRoot';
import type { ProjectMirror } from '../bodies/projectMirror';
import type { StoredProjects } from '../lists/storedProjects';
import type { ProjectLoader } from '../loadProject';

const log = createLog('backfill');
const done = 'done';
/** How often a run may write nothing before it is given up. */
const mostAttempts = 3;

interface Collaborators {
  manager: Pick<ProjectLoader, 'loadProject'>;
  stored: Pick<StoredProjects, 'listAllProjectIds'>;
  mirror: Pick<ProjectMirror, 'listProjectFiles' | 'writeProjectMirror'>;
}

const readAttempts = () => Number(readSetting(settingsKeys.diskBackfillAttempts)) || 0;

function finish() {
  writeSetting(settingsKeys.diskBackfill, done);
  removeSetting(settingsKeys.diskBackfillAttempts);
}

/**
 * Desktop: gives every stored project a file below the storage root, once. Earlier versions wrote none. A root that was
 * just chosen gets all of them anew: it may hold old ones from an earlier time. False when some are still to be written.
 */
export async function backfillProjectsToDisk(
  { manager, stored, mirror }: Collaborators,
  { isNewRoot = false } = {},
): Promise<boolean> {
  if (platformHost.kind === 'web' || !platformMedia().saveProjectFile) return true;
  if (isNewRoot) {
    removeSetting(settingsKeys.diskBackfill);
    removeSetting(settingsKeys.diskBackfillAttempts);
  }
  if (readSetting(settingsKeys.diskBackfill) === done || readAttempts() >= mostAttempts) return true;

  let rootPath = '';
  let missing: string[] = [];
  try {
    rootPath = await resolveStorageRoot({ ensureDefault: true });
    if (!rootPath) return false;
    const onDisk = new Set(isNewRoot ? [] : (await mirror.listProjectFiles()).map(({ id }) => id));
    missing = (await stored.listAllProjectIds()).filter(id => !onDisk.has(id));
  } catch (error) {
    log.warn('准备阶段失败，下次启动重试', error);
    return false;
  }
  if (missing.length === 0) {
    finish();
    return true;
  }

  writeSetting(settingsKeys.diskBackfillAttempts, String(readAttempts() + 1));
  log.info(`开始回填 ${missing.length} 个存量项目到磁盘（单项目串行）`);
  let isPartial = false;
  for (const id of missing) {
    try {
      const record = await manager.loadProject(id);
      if (record) {
        await mirror.writeProjectMirror(id, record, rootPath);
        writeSetting(settingsKeys.diskBackfillAttempts, '0');
      } else log.warn('跳过无法加载的项目', id);
    } catch (error) {
      isPartial = true;
      log.warn('项目回填失败', id, error);
    }
    await yieldToPage();
  }
  if (isPartial) log.warn('部分失败，下次启动重试');
  else finish();
  return !isPartial;
}
