import { create } from 'zustand';
import { errorMessage } from '@/common/errors';
import { onWindowEvent } from '@/common/windowEvents';
import { toast } from '@/kit/dialogs/toast';
import { timeBootStep } from '@/platform/bootTiming';
import type { LibraryItem } from '@/storage/library/records';
import { cacheManager, databaseManager, libraryManager } from '@/storage/services';

/** The library's items, newest first. They are kept here, so that a list opens without a read. */
export const useLibraryAssets = create(() => ({
  libraryAssets: [] as readonly LibraryItem[],
  isLoadingAssets: false,
}));

let hasLoaded = false;
let isStale = false;

const read = () => libraryManager.getNonSoraLibraryAssets();

const isDamagedDatabase = (error: unknown) =>
  (error instanceof DOMException && ['InternalError', 'UnknownError'].includes(error.name)) ||
  /Internal|corruption/.test(errorMessage(error));

async function load(): Promise<void> {
  try {
    const libraryAssets = await (hasLoaded
      ? read()
      : timeBootStep('boot-library-assets', read, items => `${items.length} assets`));
    hasLoaded = true;
    useLibraryAssets.setState({ libraryAssets });
  } catch (error) {
    if (isDamagedDatabase(error)) return void (await cacheManager.switchToLocalStorage());
    useLibraryAssets.setState({ libraryAssets: [] });
    // A damaged database has its own message, with the way out, which this one would replace.
    if (!databaseManager.isFallbackMode()) toast.failure('资产库读取失败', error);
  }
}

/** Reads one at a time, so that an older answer never replaces a newer one. Changes during a read cause one more. */
export async function refreshAssets(): Promise<void> {
  isStale = true;
  if (useLibraryAssets.getState().isLoadingAssets) return;
  useLibraryAssets.setState({ isLoadingAssets: true });
  try {
    while (isStale) {
      isStale = false;
      await load();
    }
  } finally {
    useLibraryAssets.setState({ isLoadingAssets: false });
  }
}

/** Answers how to stop. The items are forgotten then: another account may come next. */
export function followLibraryAssets(): () => void {
  void refreshAssets();
  const stop = onWindowEvent('orvex_library_changed', refreshAssets);
  return () => {
    stop();
    useLibraryAssets.setState({ libraryAssets: [] });
  };
}
