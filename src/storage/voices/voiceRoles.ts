import { readAllRecords } from '../database/readRecords';
import type { VoiceRole } from '../database/schema';
import { databaseManager } from '../services';

const { getDB } = databaseManager;

/** The names that the user has given to voices. */
export const voiceRoleService = {
  getAllVoiceRoles: async (): Promise<VoiceRole[]> => readAllRecords(await getDB(), 'voice_roles'),
  getVoiceRole: async (voiceId: string): Promise<VoiceRole | null> =>
    (await (await getDB()).get('voice_roles', voiceId)) ?? null,

  /** Null removes. Records no change. */
  async applyFromCloud(voiceId: string, role: VoiceRole | null): Promise<void> {
    const database = await getDB();
    if (role) await database.put('voice_roles', { ...role, voiceId });
    else await database.delete('voice_roles', voiceId);
  },
};
