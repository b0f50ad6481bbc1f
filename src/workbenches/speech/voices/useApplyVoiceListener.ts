import { useEffect, useEffectEvent } from 'react';
import { onWindowEvent } from '@/common/windowEvents';
import '../events';

/** Takes a voice that another part of the editor wants to be used, unless a page has taken it already. */
export function useApplyVoiceListener(
  enabled: boolean,
  canUse: (voiceId: string) => boolean,
  apply: (voiceId: string) => void,
): void {
  const take = useEffectEvent((request: { voiceId: string; handled: boolean }) => {
    if (!request.voiceId || request.handled || !canUse(request.voiceId)) return;
    request.handled = true;
    apply(request.voiceId);
  });
  useEffect(
    () => (enabled ? onWindowEvent('tts-apply-voice', request => take(request)) : undefined),
    [enabled],
  );
}
