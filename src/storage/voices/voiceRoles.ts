import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import { containsQuery } from '@/common/texts';
import { cloudSync } from '../cloudSync';
import { readAllRecords } from '../database/readRecords';
import type { VoiceRole } from '../database/schema';
import { databaseManager } from '../services';

const log = createLog('voiceRoleService');
const { getDB } = databaseManager;

const sortedNames = (names: (string | undefined)[]) => [...new Set(names.flatMap(name => name || []))].sort();

/** The names that the user has given to voices. */
export const voiceRoleService = {
  getAllVoiceRoles: async (): Promise<VoiceRole[]> => readAllRecords(await getDB(), 'voice_roles'),
  getVoiceRole: async (voiceId: string): Promise<VoiceRole | null> =>
    (await (await getDB()).get('voice_roles', voiceId)) ?? null,

  /** Holds the voices that have a role. One that can't be read is left out. */
  async getVoiceRolesMap(voiceIds: readonly string[]): Promise<Map<string, VoiceRole>> {
    const reads = await Promise.allSettled(voiceIds.map(voiceRoleService.getVoiceRole));
    const failure = reads.find(read => read.status === 'rejected');
    if (failure) log.error('批量获取角色名失败:', errorMessage(failure.reason));
    const roles = reads.flatMap(read => (read.status === 'fulfilled' && read.value) || []);
    return new Map(roles.map(role => [role.voiceId, role]));
  },

  async createOrUpdateVoiceRole(
    role: Partial<VoiceRole> & Pick<VoiceRole, 'voiceId' | 'roleName' | 'createdAt'>,
  ): Promise<void> {
    try {
      await (await getDB()).put('voice_roles', { ...role, updatedAt: Date.now() } as VoiceRole);
    } catch (error) {
      log.error('保存角色名失败:', errorMessage(error));
      throw error;
    }
    cloudSync.markDirty('voiceRoles', role.voiceId, 'put');
  },

  async updateVoiceRole(voiceId: string, patch: Partial<VoiceRole>): Promise<void> {
    const role = await voiceRoleService.getVoiceRole(voiceId);
    if (!role) throw new Error(`角色名不存在: ${voiceId}`);
    await voiceRoleService.createOrUpdateVoiceRole({ ...role, ...patch, voiceId });
  },

  async deleteVoiceRole(voiceId: string): Promise<void> {
    await (await getDB()).delete('voice_roles', voiceId);
    cloudSync.markDirty('voiceRoles', voiceId, 'delete');
  },

  async searchVoiceRoles(query: string): Promise<VoiceRole[]> {
    return (await voiceRoleService.getAllVoiceRoles()).filter(
      ({ roleName, voiceId, roleNameEn, description, tags = [] }) =>
        containsQuery([roleName, voiceId, roleNameEn, description, ...tags], query),
    );
  },

  filterByTags: async (wanted: readonly string[]): Promise<VoiceRole[]> =>
    (await voiceRoleService.getAllVoiceRoles()).filter(({ tags }) => tags?.some(tag => wanted.includes(tag))),
  getAllTags: async (): Promise<string[]> =>
    sortedNames((await voiceRoleService.getAllVoiceRoles()).flatMap(({ tags = [] }) => tags)),
  getAllCategories: async (): Promise<string[]> =>
    sortedNames((await voiceRoleService.getAllVoiceRoles()).map(({ category }) => category)),

  /** Null removes. Records no change. */
  async applyFromCloud(voiceId: string, role: VoiceRole | null): Promise<void> {
    const database = await getDB();
    if (role) await database.put('voice_roles', { ...role, voiceId });
    else await database.delete('voice_roles', voiceId);
  },
};
