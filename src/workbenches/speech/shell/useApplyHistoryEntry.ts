import { useEffect, useEffectEvent } from 'react';
import { onWindowEvent, sendWindowEvent } from '@/common/windowEvents';
import type { ApplyHistoryRequest } from '../events';
import type { TtsHistoryEntry } from '../records';

/** The page on screen takes over a speech of the history. `apply` answers false when it can't now. */
export function useApplyHistoryEntry(
  active: boolean,
  apply: (request: Readonly<ApplyHistoryRequest>) => unknown,
): void {
  const take = useEffectEvent((request: ApplyHistoryRequest | null) => {
    if (!active || !request || request.handled || !(request.audioUrl || request.config)) return;
    request.handled = true;
    if (apply(request) === false) request.refused = true;
  });
  useEffect(() => onWindowEvent('tts-apply-history', request => take(request)), []);
}

/** Answers what became of it: no page may be there that can take it, or it may refuse. */
export function applyHistoryEntry(
  { audioUrl, config, text, voiceName }: TtsHistoryEntry,
  autoGenerate: boolean,
): 'taken' | 'refused' | 'unheard' {
  const request: ApplyHistoryRequest = { audioUrl, config, text, voiceName, autoGenerate, handled: false };
  sendWindowEvent('tts-apply-history', request);
  if (!request.handled) return 'unheard';
  return request.refused ? 'refused' : 'taken';
}
