import { useCallback, useEffect, useRef, useState } from 'react';
import { createLog } from '@/common/log';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { toast } from '@/kit/dialogs/toast';
import { qwenTTSProvider } from '@/models/providers/registry';
import type { VoiceRole } from '@/storage/database/schema';
import { removeMyVoice } from '@/storage/voices/myVoices';
import { voiceRoleService } from '@/storage/voices/voiceRoles';
import { describeSpeechFailure, speechErrorText } from '../failure/describeSpeechFailure';
import type { SpeechFailure } from '../failure/records';
import type { TtsPageId } from '../records';
import { useDashScopeKey } from '../shell/dashScopeKey';

const log = createLog('voices');

/** Asks first. Answers whether the voice is gone: at the service, and from everything that the studio knows of it. */
export async function deleteMadeVoice(
  voiceId: string,
  deleteAtService: () => Promise<void>,
): Promise<boolean> {
  if (!(await confirmDialog({ title: '删除音色', message: '确定要删除这个音色吗？' }))) return false;
  try {
    await deleteAtService();
  } catch (error) {
    toast.error(speechErrorText(error, 'delete'));
    return false;
  }
  removeMyVoice(voiceId);
  await voiceRoleService
    .deleteVoiceRole(voiceId)
    .catch(error => log.warn('音色已删除，本机的角色名未能清除', error));
  return true;
}

/** The voices that a service lists for the user's key, anew with each one it makes. `list` must keep its identity. */
export function useServiceVoices<Voice>(
  list: (apiKey: string) => Promise<Voice[]>,
  page: TtsPageId,
  isMaking = false,
) {
  const apiKey = useDashScopeKey();
  const [voices, setVoices] = useState<readonly Voice[]>([]);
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
      const listed = await list(apiKey);
      if (isLatest()) setVoices(listed);
    } catch (error) {
      if (isLatest()) setFailure(describeSpeechFailure(error, 'list', { page, action: 'list' }));
    } finally {
      if (isLatest()) setLoading(false);
    }
  }, [apiKey, list, page]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a voice may have come, also of an order that another panel gave
  useEffect(() => {
    void load();
    return () => void latest.current++;
  }, [load, isMaking]);
  return { apiKey, voices, isLoading, failure, load };
}

const services = {
  'qwen-voice-enrollment': {
    page: 'voice-clone',
    list: (apiKey: string) => qwenTTSProvider.listVoices('qwen-voice-enrollment', apiKey),
  },
  'qwen-voice-design': {
    page: 'voice-design',
    list: (apiKey: string) => qwenTTSProvider.listVoices('qwen-voice-design', apiKey),
  },
} as const;

/** The voices that Qwen has made with the user's key, with the names that the user gave them. */
export function useMadeVoices(service: keyof typeof services, isMaking: boolean) {
  const { list, page } = services[service];
  const { apiKey, ...listed } = useServiceVoices(list, page, isMaking);
  const { voices, load } = listed;
  const [roles, setRoles] = useState<ReadonlyMap<string, VoiceRole>>(new Map());
  useEffect(() => {
    let isLatest = true;
    voiceRoleService.getVoiceRolesMap(voices.map(({ voice }) => voice)).then(
      known => isLatest && setRoles(known),
      error => log.warn('加载角色名映射失败（不影响音色列表）', error),
    );
    return () => {
      isLatest = false;
    };
  }, [voices]);

  async function remove(voiceId: string): Promise<boolean> {
    const isGone = await deleteMadeVoice(voiceId, () =>
      qwenTTSProvider.deleteVoice(voiceId, service, apiKey),
    );
    if (isGone) await load();
    return isGone;
  }
  return { ...listed, roles, remove };
}
