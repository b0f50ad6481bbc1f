import { useCallback, useEffect, useState } from 'react';
import { LruMap } from '@/common/lruMap';
import { containsQuery } from '@/common/texts';
import type { LibraryItem } from './records';

type Spelling = (name: string) => string;

const knownSpellings = new LruMap<string, string>(50_000);

/** Initials and whole syllables: people type either. */
async function loadSpelling(): Promise<Spelling> {
  const { pinyin } = await import('pinyin-pro');
  return name => {
    const spelling =
      knownSpellings.get(name) ??
      `${pinyin(name, { pattern: 'first', separator: '' })} ${pinyin(name, { toneType: 'none', separator: '' })}`;
    knownSpellings.set(name, spelling);
    return spelling;
  };
}

/** The stored prefix covers a few dozen characters only, so Latin letters are also held against the name's pinyin. */
export type Searched = Partial<Pick<LibraryItem, 'name' | 'pinyinPrefix' | 'prompt'>>;

const matchesAsset = ({ name, pinyinPrefix, prompt }: Searched, query: string, spell?: Spelling) =>
  containsQuery([name, pinyinPrefix, prompt], query) ||
  (/^\s*[a-z][a-z\d]*\s*$/i.test(query) && containsQuery([name && spell?.(name)], query));

/** The dictionary is large: it comes after the pane. */
export function useAssetSearch() {
  const [spell, setSpell] = useState<Spelling>();
  useEffect(() => {
    loadSpelling().then(
      loaded => setSpell(() => loaded),
      () => {},
    );
  }, []);
  return useCallback((asset: Searched, query: string) => matchesAsset(asset, query, spell), [spell]);
}
