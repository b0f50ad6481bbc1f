import { userService } from '@/account/userService';
import { isStranger } from '@/account/webSession';
import { noteLeftImports, takeLeftImports } from '@/canvas/model/leftImports';
import { normalizeLoadedConnections, normalizeLoadedNodes } from '@/canvas/model/loadedDocument';
import { switchNodeCaches } from '@/canvas/model/nodeCaches';
import { openDocument } from '@/canvas/model/openDocument';
import { installCanvas } from '@/canvas/model/openHistory';
import { withStoredLines } from '@/canvas/model/places';
import { projectReadonlyReason, readonlyWarning, setProjectReadonly } from '@/canvas/model/readonlyState';
import { createSerialQueue, createSingleFlight } from '@/common/async';
import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import { savesIn } from '@/common/projectVersions';
import { toast } from '@/kit/dialogs/toast';
import { platformHost } from '@/platform/platformHost';
import { projectSyncMarks } from '@/storage/projects/syncMarks';
import { hasUnsyncedLocalCopy } from '@/storage/projects/unsyncedMarks';
import { isNewerBody } from '../bodies/storedBody';
import { projectCloudSync } from '../cloudSync';
import { saveWorkbenches } from '../leaving/leaveGuards';
import type { ProjectLoader } from '../loadProject';
import { neighbours } from '../neighbours';
import type { StudioProject } from '../records';
import { isStorageRootReachable } from '../saving/mediaPresence';
import { trackHomeOperation } from '../telemetry';
import { entryOfOpened, listOpened } from './listEntry';
import { mendNodes } from './mendNodes';
import { currentProject, type LoadBaseline, useOpenProject } from './openProject';
import { acquireProjectTabLock, type ProjectTabLock } from './tabLock';

const log = createLog('handleOpenProject');

const notFoundTexts = {
  desktop:
    '项目数据未找到，可能已损坏或与当前版本不兼容。若反复出现，请把安装目录 logs/renderer.log 发给我们定位。',
  web: '项目数据未找到，可能已损坏或与当前版本不兼容。请刷新重试；仍失败请联系客服并提供项目名。',
};

interface Collaborators {
  manager: Pick<ProjectLoader, 'loadProject'>;
  /** Saves now what was to be saved in a moment. */
  saveDue(): void;
}

async function warnOfMissingDisk(nodes: StudioProject['nodes']) {
  const isMissing = nodes.some(({ data }) => 'mediaMissing' in data && data.mediaMissing);
  if (!isMissing || (await isStorageRootReachable())) return;
  toast.warning('无法访问存储路径，部分素材暂时无法显示。请连接存储路径所在的磁盘，再重新打开项目。', 8000);
}

export function createProjectOpener({ manager, saveDue }: Collaborators) {
  /** The open project's lock; that of the next one is noted when it has opened. */
  let heldLock: ProjectTabLock | null = null;
  const opening = createSingleFlight<string, boolean>();
  const inTurn = createSerialQueue();

  function leaveImports() {
    const project = currentProject();
    if (project) noteLeftImports(project.id, openDocument.nodes);
  }

  /** Everything in one go, so that nobody ever sees one project's canvas under the name of another. */
  function install(projectId: string, record: StudioProject, lock: ProjectTabLock) {
    const isSameProject = currentProject()?.id === projectId;
    const isEditedElsewhere = isSameProject && projectReadonlyReason() === 'device';
    const isKnownReadonly = heldLock?.projectId === projectId && !heldLock.acquired;

    if (!isSameProject) saveDue();
    leaveImports();
    const mended = mendNodes(record.nodes);
    const loaded = normalizeLoadedNodes(mended, takeLeftImports(projectId));
    const connections = normalizeLoadedConnections(record.connections, loaded);
    const nodes = withStoredLines({ nodes: loaded, connections });
    const isNewer = isNewerBody(record);
    const isWritable = lock.acquired && !isEditedElsewhere && !isNewer;
    const project = entryOfOpened(projectId, record);
    const baseline: LoadBaseline = {
      projectId,
      nodes,
      connections,
      mustSave: mended !== record.nodes || hasUnsyncedLocalCopy(projectId) || !record.originality?.systemId,
    };

    neighbours.settleStaleTaskTelemetry(openDocument.nodes);
    switchNodeCaches(projectId);
    setProjectReadonly(!isWritable, isNewer ? 'newer' : lock.acquired ? 'device' : 'tab');
    useOpenProject.setState({
      project,
      baseline,
      cut: isNewer ? undefined : record.cut,
      savedBy: savesIn(record),
      isOutdated: false,
    });
    installCanvas({
      nodes,
      connections,
      originality: record.originality ?? null,
    });
    if (heldLock !== lock) heldLock?.release();
    heldLock = lock;
    projectSyncMarks.clearProjectRemoteNewer(projectId);

    listOpened(project);
    neighbours.resetEditor({ isSameProject });
    if (isNewer || (!lock.acquired && !isKnownReadonly)) toast.warning(readonlyWarning() ?? '', 8000);
    else if (mended !== record.nodes) toast.warning('项目文件有损坏，已尽量恢复其中的节点，请检查画布');
    void warnOfMissingDisk(nodes);
  }

  async function open(projectId: string): Promise<boolean> {
    const track = trackHomeOperation('project_open');
    let lock: ProjectTabLock | undefined;
    let letSave = () => {};
    const giveUp = (errorCode: string, message: string) => {
      letSave();
      if (lock !== heldLock) lock?.release();
      track('failed', errorCode);
      toast.error(message, 8000);
      return false;
    };
    if (isStranger(userService.getCurrentUser())) return giveUp('NOT_LOGGED_IN', '请先登录，再打开项目');
    useOpenProject.setState({ isOpening: true });
    try {
      lock = await acquireProjectTabLock(projectId, heldLock);
      await projectCloudSync.beforeOpen(projectId, lock.acquired).catch(error => {
        log.warn('云端检查失败，打开本机版本', error);
      });
      if (currentProject()?.id === projectId) {
        // A save of the canvas that gives way would undo the version that comes, or be undone by it.
        const { isOutdated } = useOpenProject.getState();
        letSave = () => useOpenProject.setState({ isOutdated });
        useOpenProject.setState({ isOutdated: true });
      }
      const record = await manager.loadProject(projectId, { adoptRev: true, writable: lock.acquired });
      if (!record) {
        log.error('无法打开项目，loadProject 未返回数据:', projectId);
        return giveUp('NOT_FOUND', notFoundTexts[platformHost.kind]);
      }
      // A conflict with the cloud opens a copy right over the open project.
      if (currentProject() && currentProject()?.id !== projectId) await saveWorkbenches();
      install(projectId, record, lock);
      track('success');
      return true;
    } catch (error) {
      log.error('打开项目失败:', projectId, error);
      return giveUp('OPEN_FAILED', `打开项目失败：${errorMessage(error, '未知错误')}`);
    } finally {
      useOpenProject.setState({ isOpening: false });
    }
  }

  /**
   * Puts a project onto the canvas. False when it could not be opened: what was open before stays so. The unsaved
   * changes of a project that gives way are gone: save it before.
   */
  const handleOpenProject = (projectId: string) =>
    opening.run(projectId, () => inTurn('open', () => open(projectId)));

  return {
    handleOpenProject,

    /** Takes the project off the canvas, back to the home, and frees it for other tabs. Save it before. */
    handleCloseProject() {
      saveDue();
      leaveImports();
      neighbours.settleStaleTaskTelemetry(openDocument.nodes);
      useOpenProject.setState({ project: null, baseline: null, cut: undefined, isOutdated: false });
      installCanvas();
      setProjectReadonly(false);
      heldLock?.release();
      heldLock = null;
    },

    /**
     * For a tab that could only read the project and has got its lock since. The project loads anew, as the other tab has
     * left it, and can be written then. False when it isn't open here: the lock stays with the caller.
     */
    adoptProjectLock(projectId: string, lock: ProjectTabLock) {
      if (currentProject()?.id !== projectId || heldLock?.acquired) return false;
      heldLock = lock;
      void handleOpenProject(projectId);
      return true;
    },
  };
}
