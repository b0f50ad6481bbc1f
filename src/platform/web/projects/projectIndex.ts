/*
 * Keeps the cloud's side of the project list: deleting a project, listing the ids with their times
 * of change, and reading and writing one index document. That index is JSON text for the callers
 * and a parsed value for the storage API, so it is parsed on the way out and turned back into text
 * on the way in. The requests go through askStorage inside orFailure, which makes a thrown error
 * into a failure value that callers can check.
 */
import { errorMessage } from '@/common/errors';
import type { Facet } from '../../platformHost';
import { askStorage } from '../storage/storageApi';
import { errorTextOf, projectPath, requireData } from './cloudAnswers';

export const failure = (what: string, error: unknown) => ({
  success: false as const,
  error: `${what}：${errorMessage(error)}`,
});

/**
 * Catches rejections only, so `work` has to be an async function: an error thrown before it
 * returns a promise would go past the catch.
 */
export const orFailure = <Answer>(what: string, work: () => Promise<Answer>) =>
  work().catch(error => failure(what, error));

type ListMembers = Pick<
  Facet<'media'>,
  'deleteProjectFile' | 'listProjectFiles' | 'saveProjectsIndex' | 'readProjectsIndex'
>;

/** Which projects the account's cloud holds, and the index that orders them. */
export const cloudProjectList: ListMembers = {
  deleteProjectFile: ({ projectId }) =>
    orFailure('删除云端项目失败', async () => {
      const answer = await askStorage('DELETE', projectPath(projectId));
      // A project that never reached the cloud is gone there, too.
      if (!answer.ok && answer.status !== 404) throw new Error(errorTextOf(answer));
      return { success: true };
    }),

  async listProjectFiles() {
    const answer = await orFailure('读取云端项目列表失败', async () => {
      const { items } = requireData<{ items: { id: string; updatedAt: string }[] }>(
        await askStorage('GET', 'projects'),
      );
      // Date.parse gives NaN for a date it can't read; `|| 0` turns that into 0, so such a project
      // sorts as the oldest.
      const projects = items.map(({ id, updatedAt }) => ({ id, lastModified: Date.parse(updatedAt) || 0 }));
      return { success: true, projects };
    });
    // A failure has no `projects`, so the empty list stays; on success the spread replaces it.
    return { projects: [], ...answer };
  },

  async saveProjectsIndex({ content }) {
    let body: unknown;
    try {
      // Parsed before the request, so that broken text never replaces the stored index.
      body = JSON.parse(content);
    } catch (error) {
      return failure('项目索引 JSON 解析失败', error);
    }
    return orFailure('保存云端项目索引失败', async () => {
      const answer = await askStorage('PUT', 'store/projectsIndex/index', { body });
      if (!answer.ok) throw new Error(errorTextOf(answer));
      return { success: true, path: 'cloud' };
    });
  },

  readProjectsIndex: () =>
    orFailure('读取云端项目索引失败', async () => {
      const { items } = requireData<{ items: { id: string; body: unknown }[] }>(
        await askStorage('GET', 'store/projectsIndex'),
      );
      const index = items.find(({ id }) => id === 'index');
      // An account without a stored index gets a success with empty text, which callers can tell
      // from a failed read.
      return { success: true, data: index ? JSON.stringify(index.body) : '' };
    }),
};
