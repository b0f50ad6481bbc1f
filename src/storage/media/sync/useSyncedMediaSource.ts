import { useEffect, useState } from 'react';
import { assetHashOf } from '@/common/assetUrl';
import { peekAssetDisplayUrl, toDisplayMediaUrl } from '../displayUrl';
import { resolveCanvasSafeUrl } from '../streamUrl';
import { isAbsentFromCloud, watchCloudPresence } from './cloudPresence';
import { type MediaSyncState, needsResolving } from './syncState';

export interface SyncedMediaSource {
  /** The address to show. */
  src: string;
  state: 'ready' | MediaSyncState;
}

/** Calls back once, when the medium can be shown. Answers how to stop waiting. */
function whenResolved(
  address: string,
  probe: { slow: boolean; retryMs: number },
  show: (src: string) => void,
) {
  const hash = assetHashOf(address);
  let stopProbe: (() => void) | undefined;
  let isStopped = false;

  function watch() {
    if (hash) stopProbe ??= watchCloudPresence({ hash, ...probe, onPresent: resolve });
  }

  async function resolve() {
    const { url: src } = await resolveCanvasSafeUrl(address).catch(() => ({ url: address }));
    if (isStopped) return;
    if (src === address) return watch();
    stopProbe?.();
    show(src);
  }

  if (hash && isAbsentFromCloud(hash)) watch();
  else void resolve();
  return () => {
    isStopped = true;
    stopProbe?.();
  };
}

/** An address that can be shown for a medium, as soon as there is one. `knownState` is shown until then. */
export function useSyncedMediaSource(
  address: string,
  knownState?: MediaSyncState,
  retryMs = 60_000,
): SyncedMediaSource {
  const [resolved, setResolved] = useState<{ address: string; src: string }>();
  useEffect(() => {
    if (!needsResolving(address)) return;
    return whenResolved(address, { slow: knownState !== undefined, retryMs }, src =>
      setResolved({ address, src }),
    );
  }, [address, knownState, retryMs]);

  if (!needsResolving(address)) return { src: address, state: 'ready' };
  const src = resolved?.address === address ? resolved.src : peekAssetDisplayUrl(address);
  return src ? { src, state: 'ready' } : { src: address, state: knownState ?? 'pending' };
}

/** What an element can load for any stored address; nothing while there is none yet. */
export function useDisplayMediaUrl(address: string | null | undefined): string | undefined {
  const { src, state } = useSyncedMediaSource(toDisplayMediaUrl(address));
  return (state === 'ready' && src) || undefined;
}
