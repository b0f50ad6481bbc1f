import { loadInBackground } from '@/kit/late/retryLater';
import type { WorkbenchEntry } from '../frame/records';

export const avatarsEntry: WorkbenchEntry = {
  // What was paid for becomes a digital human, though nobody opens the library.
  startPage: () =>
    void loadInBackground(
      () => import('./start'),
      ({ startAvatars }) => startAvatars(),
    ),
};
