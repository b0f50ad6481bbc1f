import { useEffect, useState } from 'react';
import { isAssetReference } from '@/common/assetUrl';
import { platformHost } from '@/platform/platformHost';
import { peekAssetDisplayUrl, resolveAssetDisplayUrl } from '@/storage/media/displayUrl';

export interface SyncedMediaSource {
  /** The address to show. */
  src: string;
  /** "pending": in the browser edition, the device that made the medium hasn't uploaded it yet. */
  state: 'ready' | 'pending';
}

const needsResolving = (address: string) =>
  !platformHost.capabilities.localFiles && isAssetReference(address);

/** An address that can be shown for a medium, as soon as there is one. */
export function useSyncedMediaSource(address: string): SyncedMediaSource {
  const [resolved, setResolved] = useState<{ address: string; src: string }>();
  useEffect(() => {
    if (!needsResolving(address)) return;
    let isCurrent = true;
    resolveAssetDisplayUrl(address).then(
      src => isCurrent && src !== address && setResolved({ address, src }),
      () => {},
    );
    return () => {
      isCurrent = false;
    };
  }, [address]);

  if (!needsResolving(address)) return { src: address, state: 'ready' };
  const src = resolved?.address === address ? resolved.src : peekAssetDisplayUrl(address);
  return src ? { src, state: 'ready' } : { src: address, state: 'pending' };
}
