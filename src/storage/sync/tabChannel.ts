import { databases } from '@/common/databases';
import { cloudSync, type SyncedStore } from '../cloudSync';
import { createAdapters } from './adapters/createAdapters';

let channel: BroadcastChannel | undefined;

/** From now on, this tab reads a store anew when another has written the cloud's changes into it. */
export function followOtherTabs(): BroadcastChannel {
  if (channel) return channel;
  const adapters = createAdapters();
  channel = new BroadcastChannel(databases.cloudSync.name);
  channel.onmessage = ({ data }: MessageEvent<{ store?: string } | null>) => {
    const adapter = adapters.find(({ store }) => store === data?.store);
    if (!adapter) return;
    adapter.notifyChanged();
    cloudSync.notifyApplied(adapter.store);
  };
  return channel;
}

export const announceToOtherTabs = (store: SyncedStore): void => followOtherTabs().postMessage({ store });
