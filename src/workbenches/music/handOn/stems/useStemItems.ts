/*
 * Gives the rows of a split, from separate files at once and from an archive after its list is
 * read. An archive is opened only when the split is done and brought no separate tracks. The hook
 * keeps the last result with its URL, so the state is worked out while rendering and a new archive
 * shows as loading immediately, never with the old one's tracks.
 */
import { useEffect, useMemo, useState } from 'react';
import { errorMessage } from '@/common/errors';
import type { MusicStems } from '../../model/musicWork';
import { fileItems, readArchiveItems, type StemItem } from './stemItems';

type ArchiveState =
  | { status: 'idle' | 'loading' }
  | { status: 'ready'; items: readonly StemItem[] }
  | { status: 'error'; message: string };

/** The tracks of a split that is done. Some makers send them as one archive. */
export function useStemItems(stems: MusicStems): { items: readonly StemItem[]; archive: ArchiveState } {
  const { status, tracks, midi, archive } = stems;
  const packed = status === 'done' && tracks.length === 0 ? archive?.assetUrl : undefined;
  const [read, setRead] = useState<{ url: string; state: ArchiveState }>();
  useEffect(() => {
    if (!packed) return;
    // A slow read of an earlier archive must not overwrite the result of the present one.
    let isWanted = true;
    const settle = (state: ArchiveState) => isWanted && setRead({ url: packed, state });
    readArchiveItems({ assetUrl: packed }).then(
      items => settle({ status: 'ready', items }),
      error => settle({ status: 'error', message: errorMessage(error) }),
    );
    return () => {
      isWanted = false;
    };
  }, [packed]);

  const files = useMemo(() => fileItems({ tracks, midi }), [tracks, midi]);
  const state: ArchiveState = !packed
    ? { status: 'idle' }
    : read?.url === packed
      ? read.state
      : { status: 'loading' };
  const items = state.status === 'ready' ? [...state.items, ...files] : files;
  return { items, archive: state };
}
