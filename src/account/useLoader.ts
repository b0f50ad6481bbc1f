import { useEffect, useRef, useState } from 'react';

interface Loaded<Data> {
  data?: Data;
  loading: boolean;
  /** What the load threw. */
  error?: unknown;
}

/**
 * Loads when mounted, when `load` changes (so keep it stable), on `reload`, and whenever `onChange` calls back. Only the
 * latest load counts; the data of the one before stay until it has answered.
 */
export function useLoader<Data>(
  load: () => Promise<Data>,
  onChange?: (listener: () => void) => () => void,
): Loaded<Data> & { reload(): Promise<void> } {
  const [loaded, setLoaded] = useState<Loaded<Data>>({ loading: true });
  const [reloads, setReloads] = useState(0);
  const waiting = useRef<(() => void)[]>([]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: `reloads` is counted only to run this again.
  useEffect(() => {
    let isLatest = true;
    setLoaded(({ data }) => ({ data, loading: true }));
    load()
      .then(
        data => isLatest && setLoaded({ data, loading: false }),
        error => isLatest && setLoaded({ error, loading: false }),
      )
      .finally(() => {
        for (const answer of waiting.current.splice(0)) answer();
      });
    return () => {
      isLatest = false;
    };
  }, [load, reloads]);
  useEffect(() => onChange?.(() => setReloads(count => count + 1)), [onChange]);
  return {
    ...loaded,
    /** Answers when there is one. */
    reload: () =>
      new Promise(resolve => {
        waiting.current.push(resolve);
        setReloads(count => count + 1);
      }),
  };
}
