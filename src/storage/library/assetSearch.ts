import { useEffect, useState } from 'react';
import { LruMap } from '@/common/lruMap';
import type { LibraryItem } from './records';

/** A Mac's file names may spell "é" as two characters, which nobody types. */
const searched = (text: string) => text.normalize('NFC').toLowerCase();

/** Whether one of the texts holds the query, in any letter case. */
export function containsQuery(texts: readonly (string | null | undefined)[], query: string): boolean {
  const wanted = searched(query.trim());
  return texts.some(text => text && searched(text).includes(wanted));
}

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
type Searched = Partial<Pick<LibraryItem, 'name' | 'pinyinPrefix' | 'prompt'>>;

const matchesAsset = ({ name, pinyinPrefix, prompt }: Searched, query: string, spell?: Spelling) =>
  query.trim() === '' ||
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
  return (asset: Searched, query: string) => matchesAsset(asset, query, spell);
}
