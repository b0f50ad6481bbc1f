import { sendWindowEvent } from '@/common/windowEvents';

declare module '@/common/windowEvents' {
  interface WindowEvents {
    /** Items of the asset library were added, changed or removed. */
    orvex_library_changed: undefined;
    /** The file of that hash has come to this device or has changed. */
    'asset-changed': { hash: string };
    /** The list of the user's own voices was written. */
    'tts-my-voices-changed': undefined;
  }
}

/** For writers that go past the library manager, such as the record sync. */
export const notifyLibraryChanged = () => sendWindowEvent('orvex_library_changed');
