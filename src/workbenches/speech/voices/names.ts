import { addMyVoice, loadMyVoices, updateMyVoice } from '@/storage/voices/myVoices';
import { voiceRoleService } from '@/storage/voices/voiceRoles';

const defaultName = '我的音色';

/** The name of a voice until the user gives it another. */
export function newVoiceName(): string {
  const taken = new Set(loadMyVoices().map(({ name }) => name));
  let name = defaultName;
  for (let count = 2; taken.has(name); count++) name = `${defaultName} ${count}`;
  return name;
}

/** Names a voice of Qwen's wherever it is shown. One that was cloned elsewhere becomes one of the user's by it. */
export async function nameVoice(voiceId: string, wanted: string, description?: string): Promise<void> {
  const name = wanted.trim() || newVoiceName();
  const role = { createdAt: Date.now(), ...(await voiceRoleService.getVoiceRole(voiceId)) };
  await voiceRoleService.createOrUpdateVoiceRole({ ...role, voiceId, roleName: name });
  if (!loadMyVoices().some(({ id }) => id === voiceId)) {
    const { createdAt, referenceAudioUrl: previewUrl } = role;
    addMyVoice({
      id: voiceId,
      name,
      description: '',
      provider: 'qwen',
      createdAt,
      ...(previewUrl && { previewUrl }),
    });
  }
  updateMyVoice(voiceId, { name, ...(description !== undefined && { description }) });
}
