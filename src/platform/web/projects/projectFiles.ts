/*
 * Saves and reads projects in the cloud by revision. A save digests the content, settles which
 * revision it builds on, skips the transfer if nothing has changed, and otherwise pushes the body
 * and adopts the revision in the answer. A read takes the body from the local cache if it matches
 * the cloud's view, and adopts the revision only on request. Both share the maps of baselines and
 * summaries, which go before the stored values, so `adopt` has to keep memory and store in step
 * for a tab that may write.
 */
import { createSerialQueue } from '@/common/async';
import { cloudSaveFailed } from '@/common/bridge/projectFileApi';
import { isRecord } from '@/common/isRecord';
import { textOrEmpty } from '@/common/texts';
import type { Facet } from '../../platformHost';
import type { WebMediaStore } from '../media/mediaStore';
import type { CosClient } from '../storage/cosClient';
import { askStorage } from '../storage/storageApi';
import type { UploadQueue } from '../storage/uploadQueue';
import { createBodyCache, type SaveSummary } from './bodyCache';
import {
  type CloudProjectView,
  dataIn,
  ProjectRevisionConflict,
  projectPath,
  requireData,
} from './cloudAnswers';
import { digestOfProject, mediaHashesIn } from './projectContent';
import { cloudProjectList, failure, orFailure } from './projectIndex';
import { gunzip, type ProjectVersion, pushWebProjectBody, putWholeProject } from './pushBody';

interface Collaborators {
  store: WebMediaStore;
  cos: Pick<CosClient, 'putObject' | 'getObject' | 'invalidate'>;
  queue: Pick<UploadQueue, 'pauseWhile' | 'reportMissing'>;
}

export type WebProjectFiles = ReturnType<typeof createWebProjectFiles>;

/**
 * Malformed JSON throws. Valid JSON that is no record, such as `7`, counts as a project without
 * fields.
 */
function parseProject(text: string): Record<string, unknown> {
  const project: unknown = JSON.parse(text);
  return isRecord(project) ? project : {};
}

/** The project files of the browser edition lie in the cloud; each save builds on the revision that this page knows. */
export function createWebProjectFiles({ store, cos, queue }: Collaborators) {
  const cache = createBodyCache(store);
  /** Saves one at a time: the later of two on one revision would pass for a conflict with another device. */
  const inTurn = createSerialQueue();
  /** The revisions that this page has seen. They win over the stored ones, which another tab may have moved on. */
  const baselines = new Map<string, number>();
  const lastSaved = new Map<string, SaveSummary>();
  // Holds for all projects of this instance, and never turns true again once a push was
  // unsupported.
  let canPrepare = true;

  // A project that neither the page nor the store knows builds on revision 0. The `??` also keeps
  // a known 0 from being looked up again.
  const baseRevOf = async (projectId: string) => baselines.get(projectId) ?? store.getRev(projectId);

  /** A tab that may not write keeps its revision to itself. */
  async function adopt(projectId: string, rev: number, hash: string | undefined, isWritable: boolean) {
    baselines.set(projectId, rev);
    // Without a hash an older summary stays, but its `rev` then differs from the new baseline, so
    // it can't make the next save look unchanged.
    if (hash) lastSaved.set(projectId, { rev, hash });
    if (!isWritable) return;
    await store.setRev(projectId, rev);
    if (hash) await cache.keepSummary(projectId, { rev, hash });
  }

  async function write(version: ProjectVersion, project: object) {
    const { projectId, baseRev } = version;
    const noteSent = (bodyKey: string) => cache.noteSent(projectId, { baseRev, bodyKey });
    const pushed = canPrepare ? await pushWebProjectBody(cos, version, noteSent) : 'unsupported';
    if (pushed !== 'unsupported') return pushed;
    canPrepare = false;
    return putWholeProject(version, project);
  }

  /** The revision of an earlier save of this canvas that has reached the cloud although its answer never came. */
  async function revOfLostAnswer(projectId: string, baseRev: number): Promise<number | undefined> {
    const keys = await cache.unansweredKeys(projectId, baseRev);
    // Null after a cache fault and empty when no commit is open; both spare the request below, so
    // an ordinary save pays nothing for this check.
    if (!keys?.length) return undefined;
    const view = dataIn<CloudProjectView>(await askStorage('GET', projectPath(projectId)));
    // The body key tells whose save the cloud holds. If another device has saved since, the key is
    // foreign, the old base stays, and the save ends as a conflict instead of overwriting that
    // work.
    return view && keys.includes(view.bodyKey) ? view.rev : undefined;
  }

  /** Throws `ProjectRevisionConflict`; every other failure is an answer. */
  const saveProjectFile: Facet<'media'>['saveProjectFile'] = async ({
    projectId,
    content: given,
    thumbnailHash,
    writable = true,
  }) => {
    const content = typeof given === 'string' ? given : new TextDecoder().decode(given);
    let project: Record<string, unknown>;
    try {
      project = parseProject(content);
    } catch (error) {
      return failure('项目 JSON 解析失败', error);
    }
    try {
      const [knownRev, hash] = await Promise.all([baseRevOf(projectId), digestOfProject(project)]);
      const baseRev = (await revOfLostAnswer(projectId, knownRev)) ?? knownRev;
      // Say the page knows revision 4 and its lost commit became 5: this save then builds on 5. No
      // hash is passed, because the digest of that lost version isn't known here.
      if (baseRev !== knownRev) await adopt(projectId, baseRev, undefined, writable);
      const last = lastSaved.get(projectId) ?? (await cache.readSummary(projectId));
      // The hash alone isn't enough: content that equals the summary of revision 3 must still be
      // sent when the base is 5, since the cloud may hold something else by then.
      if (last?.rev === baseRev && last.hash === hash) return { success: true, path: 'cloud' };

      const name = textOrEmpty(project.projectName).slice(0, 200);
      const hashes = mediaHashesIn(content);
      const version = { projectId, content, baseRev, name, thumbnailHash, hashes };
      const outcome = await queue.pauseWhile(() => write(version, project));
      if (!outcome.ok) return { success: false, error: outcome.error };
      const { view } = outcome;
      // Must come before `forgetSent`. If the page ends between the two, the noted commit merely
      // belongs to a base that is past; the other way round, the stored revision would be old with
      // no trace of the commit that moved it on.
      await adopt(projectId, view.rev, hash, writable);
      await cache.forgetSent(projectId);
      await cache.keepBody(projectId, view, content);
      if (view.missingHashes?.length) await queue.reportMissing(view.missingHashes);
      return { success: true, path: 'cloud' };
    } catch (error) {
      if (error instanceof ProjectRevisionConflict) throw error;
      return failure(cloudSaveFailed, error);
    }
  };

  async function readBody(projectId: string, view: CloudProjectView): Promise<string> {
    const cached = await cache.readBody(projectId, view);
    // Compares with null, so that an empty text would still count as a hit. Null covers a miss and
    // a cache fault alike, and both lead to the download.
    if (cached !== null) return cached;
    const text = await gunzip(await cos.getObject(view.bodyKey));
    await cache.keepBody(projectId, view, text);
    return text;
  }

  // Being `async`, it turns a parse error into a rejection that the `.catch` in `readProjectFile`
  // receives; a synchronous throw would escape it and fail the read.
  const digestOfText = async (text: string) => digestOfProject(parseProject(text));

  const readProjectFile: Facet<'media'>['readProjectFile'] = ({ projectId, adoptRev, writable = false }) =>
    orFailure('读取云端项目失败', async () => {
      const answer = await askStorage('GET', projectPath(projectId));
      if (answer.status === 404) return { success: false, error: 'PROJECT_NOT_FOUND' };
      const view = requireData<CloudProjectView>(answer);
      const data = await readBody(projectId, view);
      // A text that can't be parsed is still returned and its revision adopted, only without a
      // digest, so the next save isn't compared with it.
      if (adoptRev)
        await adopt(projectId, view.rev, await digestOfText(data).catch(() => undefined), writable);
      return { success: true, data };
    });

  return {
    ...cloudProjectList,
    // The queue holds the whole save, including the look-up of the base. If it held only the push,
    // a second save could read its base before the first had adopted the new one.
    saveProjectFile: (...file: Parameters<typeof saveProjectFile>) =>
      inTurn(file[0].projectId, () => saveProjectFile(...file)),
    readProjectFile,
    baseRevOf,
    /** For when the local copies are wiped. */
    forgetRevisions() {
      // These maps win over the store, so wiping the store alone would leave saves building on the
      // old revisions, and unchanged content would still be skipped.
      baselines.clear();
      lastSaved.clear();
    },
    /** The page's next save of the project builds on this revision. */
    setBaseline: (projectId: string, rev: number) => void baselines.set(projectId, rev),
  };
}
