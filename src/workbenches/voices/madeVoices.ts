import { useCallback, useEffect, useRef, useState } from 'react';
import { createLog } from '@/common/log';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { toast } from '@/kit/dialogs/toast';
import { qwenTTSProvider } from '@/models/providers/registry';
import type { MadeQwenVoice } from '@/models/speech/qwenTts';
import type { VoiceRole } from '@/storage/database/schema';
import { removeMyVoice } from '@/storage/voices/myVoices';
import { voiceRoleService } from '@/storage/voices/voiceRoles';
import { describeSpeechFailure, speechErrorText } from '../speech/failure/describeSpeechFailure';
import type { SpeechFailure } from '../speech/failure/records';
import { useDashScopeKey } from '../speech/shell/dashScopeKey';

const log = createLog('voices');

/** Qwen's services that make voices. Each lists and deletes its own. */
export type VoiceService = 'qwen-voice-enrollment' | 'qwen-voice-design';

const noRoles: ReadonlyMap<string, VoiceRole> = new Map();

/** Asks first. Answers whether the voice is gone: at the service, and from everything that the studio knows of it. */
export async function deleteMadeVoice(
  voiceId: string,
  deleteAtService: () => Promise<void>,
): Promise<boolean> {
  if (!(await confirmDialog({ title: '删除音色', message: '确定要删除这个音色吗？' }))) return false;
  try {
    await deleteAtService();
    removeMyVoice(voiceId);
    await voiceRoleService.deleteVoiceRole(voiceId);
    return true;
  } catch (error) {
    toast.error(speechErrorText(error, 'delete'));
    return false;
  }
}

/** The voices that a service has made with the user's key, with the names that the user gave them. */
export function useMadeVoices(service: VoiceService) {
  const apiKey = useDashScopeKey();
  const [voices, setVoices] = useState<MadeQwenVoice[]>([]);
  const [roles, setRoles] = useState(noRoles);
  const [isLoading, setLoading] = useState(false);
  const [failure, setFailure] = useState<SpeechFailure | null>(null);
  const latest = useRef(0);

  const load = useCallback(async () => {
    const turn = ++latest.current;
    const isLatest = () => turn === latest.current;
    setLoading(Boolean(apiKey));
    if (!apiKey) return setVoices([]);
    setFailure(null);
    try {
      const listed = await qwenTTSProvider.listVoices(service, apiKey);
      const known = await voiceRoleService.getVoiceRolesMap(listed.map(({ voice }) => voice)).catch(error => {
        log.warn('加载角色名映射失败（不影响音色列表）', error);
        return noRoles;
      });
      if (!isLatest()) return;
      setVoices(listed);
      setRoles(known);
    } catch (error) {
      const page = service === 'qwen-voice-design' ? 'voice-design' : 'voice-clone';
      if (isLatest()) setFailure(describeSpeechFailure(error, 'list', { page, action: 'list' }));
    } finally {
      if (isLatest()) setLoading(false);
    }
  }, [apiKey, service]);

  useEffect(() => {
    void load();
    return () => void latest.current++;
  }, [load]);

  async function remove(voiceId: string): Promise<boolean> {
    const isGone = await deleteMadeVoice(voiceId, () =>
      qwenTTSProvider.deleteVoice(voiceId, service, apiKey),
    );
    if (isGone) await load();
    return isGone;
  }
  return { voices, roles, isLoading, failure, load, remove };
}
