import { join } from 'node:path';
import { createLog } from '@/common/log';
import type { ChannelRegistry } from '../channels';
import { resultOf } from '../resultOf';
import type { HostServices } from '../services';
import { fileNameForId } from './fileNames';
import {
  listJsonFiles,
  readTextFile,
  readVersionedFile,
  removeTextFile,
  reportingTo,
  writeTextFile,
  writeVersionedFile,
} from './textFiles';
import { requireRootDisk } from './usableRoot';

const log = createLog('ProjectFile');

const reporting = reportingTo(log);

/** No project's file has this name: theirs have no dot before the extension. */
const indexId = 'projects.index';
export const indexName = `${indexId}.json`;

const isSet = (root: unknown) => typeof root === 'string' && root.trim() !== '';

/** Copies of the page's projects and of their index, one file each, under the storage root. */
export function registerProjectFileHandlers(
  channels: ChannelRegistry,
  { storage }: Pick<HostServices, 'storage'>,
): void {
  /** A file in the projects folder of the root that the page gives with each request. */
  async function pathIn(root: string, name: string): Promise<string> {
    if (!isSet(root)) throw new Error('存储路径未设置');
    await requireRootDisk(root, storage);
    return join(root, 'projects', name);
  }

  const projectPath = (root: string, id: string) => pathIn(root, `${fileNameForId(id)}.json`);

  channels.handle(
    'saveProjectFile',
    resultOf(async ({ projectId, content, rootPath, version }) => {
      const path = await projectPath(rootPath, projectId);
      return { path, version: await writeVersionedFile(path, content, version) };
    }, reporting('保存失败:')),
  );
  channels.handle(
    'readProjectFile',
    resultOf(
      async ({ projectId, rootPath, version }) =>
        readVersionedFile(await projectPath(rootPath, projectId), version),
      reporting('读取失败:'),
    ),
  );
  channels.handle(
    'deleteProjectFile',
    resultOf(async ({ projectId, rootPath }) => {
      if (isSet(rootPath)) await removeTextFile(await projectPath(rootPath, projectId));
    }, reporting('删除失败:')),
  );

  const list = resultOf(async (root: string) => {
    const files = isSet(root) ? await listJsonFiles(await pathIn(root, '')) : [];
    const projects = files.filter(({ id }) => id !== indexId);
    return { projects: projects.map(({ id, modified }) => ({ id, lastModified: modified })) };
  }, reporting('列表失败:'));
  channels.handle('listProjectFiles', async root => ({ projects: [], ...(await list(root)) }));

  channels.handle(
    'saveProjectsIndex',
    resultOf(async ({ content, rootPath }) => {
      const path = await pathIn(rootPath, indexName);
      await writeTextFile(path, content);
      return { path };
    }, reporting('索引清单保存失败:')),
  );
  channels.handle(
    'readProjectsIndex',
    resultOf(
      async root => ({ data: await readTextFile(await pathIn(root, indexName)) }),
      reporting('索引清单读取失败:'),
    ),
  );
  log.info('项目文件镜像系统已加载');
}
