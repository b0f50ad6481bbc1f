import { useEffect, useEffectEvent, useReducer } from 'react';
import { assetHashOf } from '@/common/assetUrl';
import { together } from '@/common/together';
import { onWindowEvent } from '@/common/windowEvents';
import { platformHost } from '@/platform/platformHost';
import { onMediaDownloaded } from '../../sync/media/downloadQueue';
import { watchCloudPresence } from './cloudPresence';
import { localOnlyStateOf, mediaSyncStateOf } from './syncState';

type Addresses = readonly (string | null | undefined)[];

interface NodeMediaSyncInputs {
  /** The addresses in the node's data. */
  stored: Addresses;
  /** The addresses that `stored` has been resolved to. */
  resolved: Addresses;
  /** The media may have arrived: resolve them again. */
  onRetry(): void;
}

export interface NodeMediaSyncState {
  mediaState: 'ready' | 'pending' | 'local-only';
  /** Grows when a file has arrived under an address that was tried before: players must load it anew. */
  mediaEpoch: number;
}

/** A medium mostly follows its node within seconds, long before the first sweep. */
const retryAfterMs = [2000, 6000, 15_000];

const count = (value: number) => value + 1;
const hashesOf = (urls: Addresses) => [...new Set(urls.flatMap(url => (url && assetHashOf(url)) || []))];

/** Tells why a node's media are not here, and asks for them again when they may be. */
export function useNodeMediaSyncState({
  stored,
  resolved,
  onRetry,
}: NodeMediaSyncInputs): NodeMediaSyncState {
  const [mediaEpoch, nextEpoch] = useReducer(count, 0);
  const [, redraw] = useReducer(count, 0);
  const retry = useEffectEvent(onRetry);
  // A medium that was left behind may come after all.
  const awaited = resolved.filter(url => mediaSyncStateOf(url) !== undefined).join('\n');
  const isPending = resolved.some(url => mediaSyncStateOf(url) === 'pending');
  const downloadable = platformHost.capabilities.localFiles ? hashesOf(stored).join() : '';

  useEffect(() => {
    if (!awaited) return;
    const probe = { slow: false, retryMs: 30_000, onPresent: () => retry(), onLeftBehind: redraw };
    const hashes = hashesOf(awaited.split('\n'));
    const timers = retryAfterMs.map(ms => setTimeout(() => retry(), ms));
    return together(
      ...hashes.map(hash => watchCloudPresence({ hash, ...probe })),
      ...timers.map(timer => () => clearTimeout(timer)),
    );
  }, [awaited]);

  useEffect(() => {
    if (!downloadable) return;
    const hashes = new Set(downloadable.split(','));
    const follow = (hash: string) => {
      if (!hashes.has(hash)) return;
      nextEpoch();
      retry();
    };
    return together(
      onMediaDownloaded(follow),
      onWindowEvent('asset-changed', ({ hash }) => void (hashes.has(hash) && redraw())),
    );
  }, [downloadable]);

  if (isPending) return { mediaState: 'pending', mediaEpoch };
  const isLocalOnly = resolved.some(url => mediaSyncStateOf(url) === 'local-only' || localOnlyStateOf(url));
  return { mediaState: isLocalOnly ? 'local-only' : 'ready', mediaEpoch };
}
