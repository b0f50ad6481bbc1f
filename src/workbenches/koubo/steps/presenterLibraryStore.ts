import { create } from 'zustand';

/** Whether this device can't keep digital humans. Their library says so. */
export const presenterLibraryStore = create(() => ({ isMissing: false }));
