import { getParloApiKey, getParloEndpoint } from '@/account/apiConfig';
import { announceBalanceChange } from '@/account/wallet/balance/credits';
import { makerBase } from '@/models/contract/endpoints';
import { probeMediaSeconds } from '@/models/media/probes';
import {
  awaitGatewaySpeech,
  buildGatewayTtsBody,
  orderGatewaySpeech,
  type SpeechRequest,
} from '@/models/speech/gatewaySpeech';
import { persistLibraryMedia, persistMediaBytes } from '@/storage/assets/persistMedia';
import { readAddressBlob } from '@/storage/media/assetBytes';

/** The model that speaks all scripts. */
export const kouboVoiceModel = 'parlo-minimax-speech-hd';

/** The key and the address of the maker's gateway, for the whole of a run. */
export function kouboGateway() {
  const apiKey = getParloApiKey()?.trim();
  if (!apiKey) throw new Error('Parlo Key 为空（本地未检测到 parlo_api_key），请重新登录后重试');
  return { apiKey, baseUrl: makerBase(getParloEndpoint()) };
}

/** What the stages do outside their own rules. Tests hand in others. */
export const kouboServices = {
  gateway: kouboGateway,

  /** Answers the id of the speech, which is paid for. */
  async orderSpeech(speech: Omit<SpeechRequest, 'model'>): Promise<string> {
    try {
      const body = buildGatewayTtsBody({ model: kouboVoiceModel, ...speech });
      return await orderGatewaySpeech({ ...kouboGateway(), body });
    } finally {
      announceBalanceChange();
    }
  },
  awaitSpeech: (taskId: string) => awaitGatewaySpeech(kouboGateway(), taskId),

  /** Seconds; nothing when they can't be measured. */
  measure: probeMediaSeconds,
  read: readAddressBlob,
  /** Stores what lies elsewhere, since links expire. Answers the file's address. */
  keep: persistLibraryMedia,
  keepSound: async (sound: Blob) =>
    (await persistMediaBytes(await sound.arrayBuffer(), 'audio', sound.type)).url,
};

export type KouboServices = typeof kouboServices;
