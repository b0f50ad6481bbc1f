import { useEffect, useState } from 'react';
import { LruMap } from '@/common/lruMap';
import type { LibraryItem } from '@/storage/library/records';
import { containsQuery } from '../pane/listing';

type Initials = (name: string) => string;

const knownInitials = new LruMap<string, string>(50_000);

async function loadInitials(): Promise<Initials> {
  const { pinyin } = await import('pinyin-pro');
  return name => {
    const initials = knownInitials.get(name) ?? pinyin(name, { pattern: 'first', separator: '' });
    knownInitials.set(name, initials);
    return initials;
  };
}

/** The stored prefix covers a few dozen characters only, so Latin letters are also held against the name's initials. */
const matchesAsset = ({ name, pinyinPrefix, prompt }: LibraryItem, query: string, initialsOf?: Initials) =>
  containsQuery([name, pinyinPrefix, prompt], query) ||
  (/^\s*[a-z][a-z\d]*\s*$/i.test(query) && containsQuery([name && initialsOf?.(name)], query));

/** The dictionary is large: it comes after the pane. */
export function useAssetSearch() {
  const [initialsOf, setInitialsOf] = useState<Initials>();
  useEffect(() => {
    loadInitials().then(
      loaded => setInitialsOf(() => loaded),
      () => {},
    );
  }, []);
  return (asset: LibraryItem, query: string) => matchesAsset(asset, query, initialsOf);
}
