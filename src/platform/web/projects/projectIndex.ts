import { errorMessage } from '@/common/errors';
import type { Facet } from '../../platformHost';
import { askStorage } from '../storage/storageApi';
import { errorTextOf, projectPath, requireData } from './cloudAnswers';

export const failure = (what: string, error: unknown) => ({
  success: false as const,
  error: `${what}：${errorMessage(error)}`,
});

type ListMembers = Pick<
  Facet<'media'>,
  'deleteProjectFile' | 'listProjectFiles' | 'saveProjectsIndex' | 'readProjectsIndex'
>;

/** Which projects the account's cloud holds, and the index that orders them. */
export const cloudProjectList: ListMembers = {
  async deleteProjectFile({ projectId }) {
    try {
      const answer = await askStorage('DELETE', projectPath(projectId));
      // A project that never reached the cloud is gone there, too.
      return answer.ok || answer.status === 404
        ? { success: true }
        : failure('删除云端项目失败', errorTextOf(answer));
    } catch (error) {
      return failure('删除云端项目失败', error);
    }
  },

  async listProjectFiles() {
    try {
      const { items } = requireData<{ items: { id: string; updatedAt: string }[] }>(
        await askStorage('GET', 'projects'),
      );
      const projects = items.map(({ id, updatedAt }) => ({ id, lastModified: Date.parse(updatedAt) || 0 }));
      return { success: true, projects };
    } catch (error) {
      return { ...failure('读取云端项目列表失败', error), projects: [] };
    }
  },

  async saveProjectsIndex({ content }) {
    let body: unknown;
    try {
      body = JSON.parse(content);
    } catch (error) {
      return failure('项目索引 JSON 解析失败', error);
    }
    try {
      const answer = await askStorage('PUT', 'store/projectsIndex/index', { body });
      return answer.ok
        ? { success: true, path: 'cloud' }
        : failure('保存云端项目索引失败', errorTextOf(answer));
    } catch (error) {
      return failure('保存云端项目索引失败', error);
    }
  },

  async readProjectsIndex() {
    try {
      const { items } = requireData<{ items: { id: string; body: unknown }[] }>(
        await askStorage('GET', 'store/projectsIndex'),
      );
      const index = items.find(({ id }) => id === 'index');
      return { success: true, data: index ? JSON.stringify(index.body) : '' };
    } catch (error) {
      return failure('读取云端项目索引失败', error);
    }
  },
};
