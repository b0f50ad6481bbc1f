import { createLog } from '@/common/log';
import { bareHashOf, decodeProject } from '../body/decode';
import type { SyncSession } from '../session';

const log = createLog('projectCloudSync');

/** Names the media that have come since the project was pulled by their files, and asks for the others again. */
export function repairAtOpen({ hold, local, media }: SyncSession, id: string): Promise<void> {
  return hold(id, async () => {
    const record = await local.load(id);
    if (!record) return;
    const { data, unresolved, isChanged } = await decodeProject(record, media.locate, bareHashOf);
    for (const hash of unresolved) media.background(hash);
    if (isChanged) await local.write(id, { ...data, projectName: local.entry(id)?.name ?? data.projectName });
  }).catch(error => log.warn('打开时补拉 / 改写失败', id, error));
}
