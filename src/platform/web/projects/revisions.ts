import { createLog } from '@/common/log';
import { platformHost } from '../../platformHost';
import { getWebMediaContext } from '../context';
import { askStorage } from '../storage/storageApi';
import { type CloudProjectView, dataIn, errorTextOf, projectPath } from './cloudAnswers';

const log = createLog('webProjectRevs');

/** The cloud's revision of a project beside the one that this page builds on; null when that can't be told now. */
export async function readWebProjectRevs(
  projectId: string,
): Promise<{ cloudRev: number; localRev: number } | null> {
  if (platformHost.kind !== 'web') return null;
  try {
    const answer = await askStorage('GET', projectPath(projectId), undefined, 10_000);
    const cloudRev = dataIn<CloudProjectView>(answer)?.rev;
    if (typeof cloudRev !== 'number') throw new Error(`读取云端项目版本失败：${errorTextOf(answer)}`);
    return { cloudRev, localRev: await (await getWebMediaContext()).projects.baseRevOf(projectId) };
  } catch (error) {
    log.warn('查云端版本失败，本轮不判', projectId, error);
    return null;
  }
}

/** The page opens the local copy, so its next save builds on the revision that is recorded for that copy. */
export async function adoptLocalRevision(projectId: string): Promise<void> {
  const { store, projects } = await getWebMediaContext();
  projects.setBaseline(projectId, await store.getRev(projectId));
}
