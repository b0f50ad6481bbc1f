import { loadMyVoices, updateMyVoice } from '@/storage/voices/myVoices';
import { voiceRoleService } from '@/storage/voices/voiceRoles';

const defaultName = '我的音色';

/** What a voice is called until the user names it. */
export function newVoiceName(): string {
  const taken = new Set(loadMyVoices().map(({ name }) => name));
  let name = defaultName;
  for (let count = 2; taken.has(name); count++) name = `${defaultName} ${count}`;
  return name;
}

/** Names a voice wherever it is shown. */
export async function nameVoice(voiceId: string, wanted: string, description?: string): Promise<void> {
  const name = wanted.trim() || newVoiceName();
  const role = await voiceRoleService.getVoiceRole(voiceId);
  await voiceRoleService.createOrUpdateVoiceRole({
    createdAt: Date.now(),
    ...role,
    voiceId,
    roleName: name,
  });
  updateMyVoice(voiceId, { name, ...(description !== undefined && { description }) });
}
