import type { OrderKind } from '@/orders/records';
import { persistLibraryMedia } from '@/storage/assets/persistMedia';

interface MadeVoice {
  voiceId: string;
  audioUrl: string;
}

/** A voice that its service lists from now on: there is nothing to fetch. */
export const madeVoice: OrderKind<never, MadeVoice> = { name: 'voices.made' };

/** A few words of a voice. */
export const voiceTrial: OrderKind<never, MadeVoice> = {
  name: 'voices.trial',
  keep: async ({ voiceId, audioUrl }) => ({
    voiceId,
    audioUrl: await persistLibraryMedia(audioUrl, 'audio'),
  }),
};
