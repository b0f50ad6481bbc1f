import { currentApiId } from '@/canvas/model/originality/report';
import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import { extensionOf } from '@/common/mediaTypes';
import { toast } from '@/kit/dialogs/toast';
import { callAdminApi } from '@/platform/adminApi';
import { readIdentitySource } from '@/platform/identity';
import type { ProjectListEntry } from '@/storage/projects/records';
import { readStoredBody } from '../bodies/storedBody';
import type { IndexMirror } from '../lists/indexMirror';
import { coverOf } from '../lists/projectCover';
import { readProjectsList } from '../lists/projectLists';
import { defaultProjectName, newProjectId } from '../names';
import { useOpenProject } from '../open/openProject';
import type { ProjectPackages } from '../packages/projectPackages';
import { packageExtension } from '../packages/records';
import type { StudioProject } from '../records';
import type { ProjectSaver } from '../saveProject';
import { trackHomeOperation } from '../telemetry';

const log = createLog('新建项目');
const originalityLog = createLog('originality');

export interface NewProjects {
  /** Answers the new project's id. An empty name gives it a default one. */
  handleCreateProject(name: string): Promise<string | null>;
  /** A project's JSON file or a project package. Answers the new project's id. */
  handleImportProjectFile(file: File): Promise<string | null>;
}

interface Collaborators {
  manager: Pick<ProjectSaver, 'saveProject'>;
  packages: Pick<ProjectPackages, 'importProjectPackage'>;
  index: Pick<IndexMirror, 'persistProjectsIndex'>;
}

function newEntry(name: string, nodeCount = 0): ProjectListEntry {
  const lastModified = Date.now();
  return {
    id: newProjectId(),
    name: defaultProjectName(name, lastModified),
    lastModified,
    nodeCount,
    systemId: crypto.randomUUID(),
  };
}

/** The account site counts projects. The user has no part in that, so a failure is only logged. */
async function registerProject({ systemId, name, lastModified }: ProjectListEntry) {
  const identitySource = readIdentitySource();
  const apiId = currentApiId();
  if (!identitySource) return;
  const owner = apiId ? { api_id: apiId, created_by_api_id: apiId } : {};
  const body = { systemId, name, createdAt: lastModified, ...owner };
  await callAdminApi('POST', '/api/projects/register', body, identitySource).catch(error =>
    originalityLog.warn('登记失败（已静默）:', errorMessage(error)),
  );
}

async function readProjectFile(
  file: File,
  { importProjectPackage }: Collaborators['packages'],
): Promise<StudioProject> {
  if (extensionOf(file.name) === packageExtension) return importProjectPackage(file);
  const project = readStoredBody(JSON.parse(await file.text()));
  if (!project) throw new Error('no canvas in the file');
  return project;
}

/** Failures that the user can do something about have a Chinese text already. */
function describeImportError(error: unknown): string {
  const message = errorMessage(error);
  const isForUser = /[\u4e00-\u9fff]/.test(message);
  return isForUser ? message : `文件不是 Tavrel 项目，或者已经损坏（${message}）`;
}

export function createNewProjects({ manager, packages, index }: Collaborators): NewProjects {
  function list(entry: ProjectListEntry) {
    const projects = [entry, ...readProjectsList()];
    index.persistProjectsIndex(projects);
    log.info(`项目列表已更新，共${projects.length}个项目`);
  }

  return {
    async handleCreateProject(name) {
      const track = trackHomeOperation('project_create');
      try {
        const entry = newEntry(name);
        log.info('开始创建', entry.id);
        await manager.saveProject(entry.id, { nodes: [], connections: [], projectName: entry.name });
        log.info('保存成功');
        void registerProject(entry);
        list(entry);
        track('success');
        return entry.id;
      } catch (error) {
        track('failed', 'CREATE_FAILED');
        log.error('创建项目失败:', error);
        toast.error(`创建项目失败: ${errorMessage(error)}`);
        return null;
      }
    },

    async handleImportProjectFile(file) {
      useOpenProject.setState({ isOpening: true });
      try {
        const project = await readProjectFile(file, packages);
        const entry = newEntry(project.projectName || file.name.replace(/\.\w+$/, ''), project.nodes.length);
        const { systemId } = entry;
        // A copy counts for itself: two projects under one system id would report over each other.
        const originality = project.originality && { ...project.originality, systemId };
        await manager.saveProject(entry.id, { ...project, projectName: entry.name, originality });
        void registerProject(entry);
        const thumbnail = coverOf(project.nodes);
        list({ ...entry, ...(thumbnail && { thumbnail }) });
        toast.success(`已导入「${entry.name}」`);
        return entry.id;
      } catch (error) {
        log.error('导入失败:', file.name, error);
        toast.error(`导入失败：${describeImportError(error)}`, 8000);
        return null;
      } finally {
        useOpenProject.setState({ isOpening: false });
      }
    },
  };
}
