import { fnv1a } from '@/common/fnv1a';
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

export const wishOf = (wish: unknown): string => fnv1a(JSON.stringify(wish)).toString(36);
