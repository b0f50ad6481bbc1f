/*
 * Holds back a view's image element until the decode gate admits its address. Addresses that have
 * settled before skip the gate, and load or error events end the turn, which frees a held slot.
 */
import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { LruMap } from '@/common/lruMap';
import { mediaUrlKey } from '../displayUrl';
import { awaitDecodeTurn } from './decodeGate';

const settledBefore = new LruMap<string, true>(4096);

export interface ImageDecodeTurn {
  /** The view may create its image element. */
  showImage: boolean;
  /** For the element's load and error events. */
  onSettled(): void;
}

export function useImageDecodeGate(address: string | null | undefined): ImageDecodeTurn {
  const key = useMemo(() => (address ? mediaUrlKey(address) : undefined), [address]);
  const isKnown = useMemo(() => key !== undefined && settledBefore.has(key), [key]);
  const [admitted, setAdmitted] = useState<string>();
  const endTurn = useRef<() => void>(undefined);

  useEffect(() => {
    if (!key || isKnown) return;
    // The same function serves as cleanup, so a view that unmounts or changes its address also
    // ends its turn.
    endTurn.current = awaitDecodeTurn(() => setAdmitted(key));
    return endTurn.current;
  }, [key, isKnown]);

  const onSettled = useCallback(() => {
    if (key) settledBefore.set(key, true);
    endTurn.current?.();
  }, [key]);

  // Comparing keys keeps an earlier address's admission from showing the new one.
  return { showImage: isKnown || (key !== undefined && admitted === key), onSettled };
}
