import { loadInBackground } from '@/kit/late/retryLater';
import { orderBook } from '@/orders/services';
import { hostedOverlay } from '../frame/hostedOverlay';
import type { WorkbenchEntry } from '../frame/records';

export const avatarsEntry: WorkbenchEntry = {
  overlays: [
    hostedOverlay({
      opensOn: 'orvex_open_avatar_library',
      load: async () => (await import('./library/AvatarLibraryHost')).AvatarLibraryHost,
      closesWith: 'project',
    }),
  ],
  // A clip that was paid for becomes a digital human, though nobody opens the library.
  startPage() {
    orderBook.registerKinds({
      'avatars.clip': async () => (await import('./clips/gatewayClip')).gatewayClip,
      'avatars.portrait': async () => (await import('./studio/services')).portraitOrder,
    });
    void loadInBackground(
      () => import('./start'),
      ({ startAvatars }) => startAvatars(),
    );
  },
};
