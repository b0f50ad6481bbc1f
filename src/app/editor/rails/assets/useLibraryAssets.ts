/*
 * Keeps the library's items in component state, reading them on mount and again at each library
 * change event.
 */
import { useCallback, useEffect, useState } from 'react';
import { errorMessage } from '@/common/errors';
import { onWindowEvent } from '@/common/windowEvents';
import { toast } from '@/kit/dialogs/toast';
import type { LibraryItem } from '@/storage/library/records';
import { libraryManager } from '@/storage/services';

/** The library's items, read anew whenever it changes. */
export function useLibraryAssets() {
  const [assets, setAssets] = useState<LibraryItem[]>([]);
  const [isLoading, setLoading] = useState(true);
  // Stable across renders, so the effect below subscribes just once per mount. A failed read shows
  // a toast and leaves the earlier items in place.
  const refresh = useCallback(async () => {
    setLoading(true);
    try {
      setAssets(await libraryManager.getNonSoraLibraryAssets());
    } catch (error) {
      toast.error(`资产库读取失败：${errorMessage(error)}`);
    } finally {
      setLoading(false);
    }
  }, []);
  useEffect(() => {
    void refresh();
    return onWindowEvent('orvex_library_changed', refresh);
  }, [refresh]);
  return { assets, isLoading, refresh };
}
