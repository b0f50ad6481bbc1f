import type { RealtimeSpeechRequest } from '@/common/bridge/speechApi';
import type { ChannelRegistry } from '../../channels';
import { synthesizeCosyVoice } from './cosyVoice';
import { synthesizeRealtime } from './realtimeSpeech';

const missing = { success: false, error: 'Missing required params' } as const;

const isComplete = (request: Partial<RealtimeSpeechRequest> | undefined) =>
  [request?.text, request?.voice, request?.apiKey].every(value => typeof value === 'string' && value !== '');

/** DashScope's sockets want the key as a header, which a page can't send. */
export function registerSpeechSocketHandlers(channels: ChannelRegistry, dashScopeBase: () => string): void {
  channels.handle('ttsWebSocketSynthesize', request =>
    isComplete(request) ? synthesizeRealtime(dashScopeBase(), request) : missing,
  );
  channels.handle('cosyvoiceWebSocketSynthesize', request =>
    isComplete(request) ? synthesizeCosyVoice(dashScopeBase(), request) : missing,
  );
}
