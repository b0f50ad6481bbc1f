import { createLog } from '@/common/log';
import type { ResultWith } from '@/common/results';
import { readAccountId } from '@/platform/identity';
import { platformHost } from '@/platform/platformHost';
import { platformMedia } from '@/storage/media/platformMedia';
import {
  buildProjectsIndex,
  isNewerIndex,
  mergeProjectsIndex,
  parseProjectsIndex,
  pruneProjectTombstones,
} from '@/storage/projects/projectsIndex';
import type { ProjectListEntry, ProjectsIndex } from '@/storage/projects/records';
import { resolveStorageRoot } from '@/storage/storageRoot';
import { noteDiskFailure, noteDiskWrite } from './diskNotice';
import {
  readProjectsList,
  readProjectTombstones,
  readTrashedProjects,
  saveProjectTombstones,
  saveTrashedProjects,
  storeProjectsList,
  useProjectLists,
} from './projectLists';

const log = createLog('projectsIndexMirror');
const retryPause = 30_000;
/** Each write reads and merges the whole file, and an autosave changes little in it. */
const filePause = 3000;

const isWeb = () => platformHost.kind === 'web';

const localIndex = () =>
  buildProjectsIndex(readProjectsList(), readTrashedProjects(), readProjectTombstones());

/** The stored copy's text, empty when there is none; undefined when it can't be read now. */
function storedText(answer: ResultWith<{ data: string }>): string | undefined {
  if (answer.success) return answer.data ?? '';
  return answer.error === 'File not found' ? '' : undefined;
}

/** A page that knows few projects yet must not make the others be forgotten. */
function mergeTexts(stored: string, payload: string): string {
  const [known, own] = [parseProjectsIndex(stored), parseProjectsIndex(payload)];
  if (known && isNewerIndex(known)) return stored;
  return known && own ? JSON.stringify(mergeProjectsIndex(known, own)) : payload;
}

/**
 * In the browser edition the local lists become the merged ones. On the desktop they learn what was deleted, but what
 * the user sees in the list is never at the same time in the recycle bin, which can be emptied.
 */
function adoptIndex(read: ProjectsIndex): ProjectsIndex {
  const local = localIndex();
  const merged = mergeProjectsIndex(local, read);
  saveProjectTombstones(pruneProjectTombstones(merged.deleted, Date.now()));
  if (isWeb()) {
    storeProjectsList(merged.projects);
    saveTrashedProjects(merged.trashed);
    return merged;
  }
  const listed = new Set(local.projects.map(({ id }) => id));
  saveTrashedProjects(merged.trashed.filter(({ id }) => !listed.has(id)));
  return read;
}

/** The copy of the project lists that outlives the page's settings: a file on the desktop, else in the cloud. */
function createIndexMirror() {
  /** The account whose lists wait to be written. On the desktop it may be nobody's. */
  let pending: { owner: string } | undefined;
  let lastWritten: { owner: string; payload: string } | undefined;
  let running: Promise<void> | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  /** Counts the resets, so that a write of the account before isn't tried again. */
  let epoch = 0;

  /** True when nothing is left to do. */
  async function write(owner: string): Promise<boolean> {
    const rootPath = await resolveStorageRoot({ ensureDefault: true });
    const { readProjectsIndex, saveProjectsIndex } = platformMedia();
    if (!rootPath || !readProjectsIndex || !saveProjectsIndex) return true;
    if (isWeb() && owner !== readAccountId()) {
      log.info('账号已变，丢弃上一个账号待写的项目清单');
      return true;
    }
    const payload = JSON.stringify(localIndex());
    if (isWeb() && lastWritten?.owner === owner && lastWritten.payload === payload) return true;

    const stored = storedText(await readProjectsIndex(rootPath));
    if (stored === undefined) {
      log.warn(`读${isWeb() ? '云端' : '磁盘'}项目索引失败，本次不写（下次写再合并）`);
      return false;
    }
    const { success, error } = await saveProjectsIndex({ content: mergeTexts(stored, payload), rootPath });
    if (success) lastWritten = { owner, payload };
    if (success && !isWeb()) noteDiskWrite('index');
    else if (!isWeb()) noteDiskFailure('index', error ?? '', writeSoon);
    return success;
  }

  async function writePending(): Promise<void> {
    while (pending) {
      const next = pending;
      const startedIn = epoch;
      pending = undefined;
      const isDone = await write(next.owner).catch(error => {
        log.error('索引清单写盘失败', error);
        return false;
      });
      // On the desktop the next change writes the whole index again.
      if (isDone || !isWeb() || pending || epoch !== startedIn) continue;
      pending = next;
      timer = setTimeout(flush, retryPause);
      break;
    }
    running = undefined;
  }

  /** Settles when nothing can be written any more. */
  async function flush(): Promise<void> {
    clearTimeout(timer);
    timer = undefined;
    if (pending) running ??= writePending();
    await running;
  }

  function writeSoon() {
    pending = { owner: readAccountId() };
    if (isWeb()) void flush();
    else timer ??= setTimeout(flush, filePause);
  }

  /** Stores the list of projects and has the index written with it. */
  function persistProjectsIndex(projects: readonly ProjectListEntry[], isShown?: boolean) {
    storeProjectsList(projects, isShown);
    writeSoon();
  }

  return {
    persistProjectsIndex,
    /** Changes the project's entry, if the list has one. */
    changeEntry(projectId: string, change: (entry: ProjectListEntry) => ProjectListEntry, isShown?: boolean) {
      const projects = readProjectsList().map(entry => (entry.id === projectId ? change(entry) : entry));
      persistProjectsIndex(projects, isShown);
    },
    flushProjectsIndexNow: flush,
    hasPendingWrite: () => pending !== undefined || running !== undefined,
    /** For the end of a login: what waits belongs to the account that leaves. */
    resetProjectsIndexMirror() {
      clearTimeout(timer);
      timer = undefined;
      pending = undefined;
      lastWritten = undefined;
      epoch += 1;
      useProjectLists.setState({ reading: 'waiting' });
    },
    /** The mirrored index, or null when there is none that can be read. The local lists learn from it. */
    async readProjectsIndexMirror() {
      try {
        const rootPath = await resolveStorageRoot({ ensureDefault: true });
        const answer = rootPath ? await platformMedia().readProjectsIndex?.(rootPath) : undefined;
        const isKnown = answer && storedText(answer) !== undefined;
        useProjectLists.setState({ reading: isKnown ? 'read' : 'failed' });
        const read = answer?.success && answer.data ? parseProjectsIndex(answer.data) : null;
        return read && adoptIndex(read);
      } catch (error) {
        log.warn('索引清单读取失败', error);
        useProjectLists.setState({ reading: 'failed' });
        return null;
      }
    },
  };
}

export const indexMirror = createIndexMirror();

export type IndexMirror = typeof indexMirror;
