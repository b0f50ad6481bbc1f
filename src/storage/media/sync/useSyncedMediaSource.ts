import { useEffect, useState } from 'react';
import { assetHashOf } from '@/common/assetUrl';
import { peekAssetDisplayUrl, toDisplayMediaUrl } from '../displayUrl';
import { platformMedia } from '../platformMedia';
import { resolveCanvasSafeUrl } from '../streamUrl';
import { isAbsentFromCloud, watchCloudPresence } from './cloudPresence';
import { type MediaSyncState, needsResolving } from './syncState';

export interface SyncedMediaSource {
  /** The address to show. */
  src: string;
  state: 'ready' | MediaSyncState;
}

/** Where a medium can be had; the address itself while it can't. */
type Find = (address: string) => Promise<string>;

const findPlayable: Find = async address => (await resolveCanvasSafeUrl(address)).url;

/** For who shows only an icon: a long sound is much to fetch for that. Nothing can be loaded from the answer. */
export const findPresent: Find = async address =>
  (await platformMedia().checkAssetFile?.(address))?.exists ? `present:${address}` : address;

/** Calls back once, when the medium can be shown. Answers how to stop waiting. */
function whenResolved(
  address: string,
  probe: { slow: boolean; retryMs: number },
  find: Find,
  show: (src: string) => void,
) {
  const hash = assetHashOf(address);
  let stopProbe: (() => void) | undefined;
  let isStopped = false;

  function watch() {
    if (hash) stopProbe ??= watchCloudPresence({ hash, ...probe, onPresent: resolve });
  }

  async function resolve() {
    const src = await find(address).catch(() => address);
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
  find = findPlayable,
): SyncedMediaSource {
  const [resolved, setResolved] = useState<{ address: string; src: string }>();
  useEffect(() => {
    if (!needsResolving(address)) return;
    return whenResolved(address, { slow: knownState !== undefined, retryMs }, find, src =>
      setResolved({ address, src }),
    );
  }, [address, knownState, retryMs, find]);

  if (!needsResolving(address)) return { src: address, state: 'ready' };
  const src = resolved?.address === address ? resolved.src : peekAssetDisplayUrl(address);
  return src ? { src, state: 'ready' } : { src: address, state: knownState ?? 'pending' };
}

/** What an element can load for any stored address; nothing while there is none yet. */
export function useDisplayMediaUrl(address: string | null | undefined): string | undefined {
  const { src, state } = useSyncedMediaSource(toDisplayMediaUrl(address));
  return (state === 'ready' && src) || undefined;
}
