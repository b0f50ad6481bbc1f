/*
 * Loads a list of items whenever its dialog opens and keeps track of which ones are chosen.
 * Opening clears the selection and the failure flag, then starts the load; closing makes a pending
 * answer stale. The selection consists of ids, which `nameOf` turns back into names for messages.
 */
import { useEffectEvent, useLayoutEffect, useState } from 'react';
import { bridgeErrorMessage, type WorkbenchBridge } from '../../../bridge/bridgeClient';
import { toast } from '../../../ui/toast';
import { assetsLog } from '../log';

export interface BridgeItemPickerOptions<Item> {
  open: boolean;
  bridge?: WorkbenchBridge;
  load(bridge: WorkbenchBridge | undefined): Promise<Item[]>;
  idOf(item: Item): string;
  nameOfItem(item: Item): string | undefined;
  single?: boolean;
}

/** The studio's items and the user's choice among them, both made anew at each opening. */
export function useBridgeItemPicker<Item>({
  open,
  bridge,
  load,
  idOf,
  nameOfItem,
  single = false,
}: BridgeItemPickerOptions<Item>) {
  const [items, setItems] = useState<Item[]>([]);
  const [loading, setLoading] = useState(false);
  const [hasFailed, setFailed] = useState(false);
  const [selectedIds, select] = useState<string[]>([]);

  // Callers pass a new `load` on each render. As a dependency it would restart the listing and
  // clear the selection every time.
  const loadLatest = useEffectEvent(load);
  // A layout effect resets the state before the browser paints, so the previous selection doesn't
  // flash up on reopening.
  useLayoutEffect(() => {
    if (!open) return;
    let isCurrent = true;
    setLoading(true);
    setFailed(false);
    select([]);
    loadLatest(bridge)
      .then(listed => isCurrent && setItems(listed))
      .catch(error => {
        assetsLog.warn('Failed to list media', error);
        if (!isCurrent) return;
        setFailed(true);
        toast.error('素材列表读取失败', { description: bridgeErrorMessage(error) });
      })
      .finally(() => isCurrent && setLoading(false));
    // After closing or a change of bridge, a late answer changes no state and shows no toast; a
    // late error is still logged.
    return () => {
      isCurrent = false;
    };
  }, [open, bridge]);

  return {
    items,
    loading,
    hasFailed,
    selectedIds,
    selectedCount: selectedIds.length,
    isSelected: (id: string) => selectedIds.includes(id),
    // With a single choice, toggling b while a is chosen gives [b], and toggling b again gives [].
    // Otherwise new ids go to the end, so files are fetched in the order of choosing.
    toggle: (id: string) =>
      select(ids => (ids.includes(id) ? ids.filter(other => other !== id) : single ? [id] : [...ids, id])),
    nameOf(id: string) {
      const item = items.find(listed => idOf(listed) === id);
      return item && nameOfItem(item);
    },
  };
}
