import { announceBalanceChange } from '@/account/wallet/balance/credits';
import { probeMediaSeconds } from '@/models/media/probes';
import {
  awaitGatewaySpeech,
  buildGatewayTtsBody,
  orderGatewaySpeech,
  type SpeechRequest,
} from '@/models/speech/gatewaySpeech';
import type { GatewayAccess, OrderPayment } from '@/orders/records';
import { persistLibraryMedia, persistMediaBytes } from '@/storage/assets/persistMedia';
import { readAddressBlob } from '@/storage/media/assetBytes';

/** The model that speaks all scripts. */
export const kouboVoiceModel = 'parlo-minimax-speech-hd';

/** The services that the stages use. Tests hand in others. */
export const kouboServices = {
  /** Answers the id of the speech. */
  async orderSpeech(payment: OrderPayment, speech: Omit<SpeechRequest, 'model'>): Promise<string> {
    try {
      const body = buildGatewayTtsBody({ model: kouboVoiceModel, ...speech });
      return await orderGatewaySpeech({ ...payment, body });
    } finally {
      announceBalanceChange();
    }
  },
  awaitSpeech: (taskId: string, access: GatewayAccess) => awaitGatewaySpeech(access, taskId),

  /** Seconds; nothing when they can't be measured. */
  measure: probeMediaSeconds,
  read: readAddressBlob,
  /** Stores what lies elsewhere, since links expire. Answers the file's address. */
  keep: persistLibraryMedia,
  keepSound: async (sound: Blob) =>
    (await persistMediaBytes(await sound.arrayBuffer(), 'audio', sound.type)).url,
};

export type KouboServices = typeof kouboServices;
