import { createLog } from '@/common/log';
import type { ProjectListEntry } from '@/storage/projects/records';
import { backupCopyName, newProjectId } from '../../names';
import type { ProjectContent } from '../../records';
import { hashesOf } from '../body/addresses';
import type { LocalProjects, SyncSession } from '../session';

const log = createLog('projectCloudSync');

/** A copy counts for itself: two projects under one system id would report over each other. */
export const withOwnLedger = <Content extends ProjectContent>(content: Content): Content => ({
  ...content,
  originality: content.originality && { ...content.originality, systemId: crypto.randomUUID() },
});

/** Lists a project whose body has just been written. */
export function listWritten(
  local: LocalProjects,
  id: string,
  { projectName: name, nodes, originality }: ProjectContent,
  given: Partial<Pick<ProjectListEntry, 'lastModified' | 'thumbnail' | 'coverPinned' | 'metaAt'>>,
): ProjectListEntry {
  const now = Date.now();
  const systemId = originality?.systemId ?? local.entry(id)?.systemId ?? crypto.randomUUID();
  return local.upsert({
    id,
    name,
    nodeCount: nodes.length,
    lastModified: now,
    metaAt: now,
    systemId,
    ...given,
  });
}

/** Keeps the local version, unsaved changes included, as a new project. Nothing when that has failed. */
export async function copyLocalVersion(
  { local, editor }: Pick<SyncSession, 'local' | 'editor'>,
  localId: string,
  nameOf = (name: string) => backupCopyName(name, new Date()),
): Promise<ProjectListEntry | undefined> {
  try {
    const { cut, onCopied } = await editor.takeCutForCopy(localId);
    const version = editor.canvasOf(localId) ?? (await local.load(localId));
    if (!version) return undefined;
    const { name = '', thumbnail, coverPinned } = local.entry(localId) ?? {};
    const content = withOwnLedger({ ...version, projectName: nameOf(name), ...(cut && { cut }) });
    const id = newProjectId();
    await local.write(id, content);
    onCopied();
    return listWritten(local, id, content, { thumbnail, coverPinned });
  } catch (error) {
    log.error('本机版本复制失败', localId, error);
    return undefined;
  }
}

/** A pull takes a while, and results that were paid for reach the canvas until it gives way: they join its copy. */
export async function completeCopy({ local, editor }: SyncSession, localId: string, copyId: string) {
  const shown = editor.shownCanvasOf(localId);
  const copy = await local.load(copyId);
  if (!shown || !copy) return;
  const { nodes, connections } = shown;
  await local.write(copyId, { ...copy, nodes, connections });
  local.upsert({ id: copyId, nodeCount: nodes.length, lastModified: Date.now() });
}

/** Whether this device has every medium of its version. */
export async function isLocalComplete({ local, media }: SyncSession, localId: string): Promise<boolean> {
  const record = await local.load(localId);
  if (!record) return false;
  for (const hash of await hashesOf(record)) if (!(await media.locate(hash))) return false;
  return true;
}
