import type { OrderKind } from '@/orders/records';
import { persistLibraryMedia } from '@/storage/assets/persistMedia';

export interface MadeVoice {
  voiceId: string;
  /** How it sounds, where that is known. */
  audioUrl?: string;
}

/** A voice that its service lists from now on: there is nothing to fetch. */
export const madeVoice: OrderKind<never, MadeVoice> = { name: 'voices.made' };

/** A few words of a voice. */
export const voiceTrial: OrderKind<never, Required<MadeVoice>> = {
  name: 'voices.trial',
  keep: async ({ voiceId, audioUrl }) => ({
    voiceId,
    audioUrl: await persistLibraryMedia(audioUrl, 'audio'),
  }),
};
