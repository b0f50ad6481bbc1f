import { containsQuery } from '@/common/texts';
import type { Gender, LibraryVoice } from '@/console/model/voices/records';

export interface VoiceFilter {
  search: string;
  languages: readonly string[];
  accents: readonly string[];
  scenes: readonly string[];
  genders: readonly Gender[];
  ages: readonly string[];
}

export const emptyVoiceFilter: VoiceFilter = {
  search: '',
  languages: [],
  accents: [],
  scenes: [],
  genders: [],
  ages: [],
};

/** The properties by which voices are filtered. A voice has several values of some. */
const facets = {
  languages: (voice: LibraryVoice) => voice.languages,
  accents: (voice: LibraryVoice) => voice.accents,
  scenes: (voice: LibraryVoice) => voice.scenes,
  genders: (voice: LibraryVoice) => [voice.gender],
  ages: (voice: LibraryVoice) => (voice.age ? [voice.age] : []),
} satisfies { [Facet in keyof Omit<VoiceFilter, 'search'>]: (voice: LibraryVoice) => readonly string[] };

export type VoiceFacet = keyof typeof facets;
const facetNames = Object.keys(facets) as VoiceFacet[];

export const facetCount = (filter: VoiceFilter): number =>
  facetNames.reduce((count, name) => count + filter[name].length, 0);

const byName = new Intl.Collator('zh-Hans-CN').compare;

/** The values of a facet, the most frequent first. */
export function facetValues(voices: readonly LibraryVoice[], facet: VoiceFacet): string[] {
  const counts = new Map<string, number>();
  for (const value of voices.flatMap<string>(facets[facet])) {
    if (value) counts.set(value, (counts.get(value) ?? 0) + 1);
  }
  return [...counts].sort(([a, many], [b, few]) => few - many || byName(a, b)).map(([value]) => value);
}

export function matchesFilter(voice: LibraryVoice, filter: VoiceFilter): boolean {
  if (!containsQuery([voice.name, voice.id], filter.search)) return false;
  return facetNames.every(name => {
    const selected: readonly string[] = filter[name];
    return selected.length === 0 || facets[name](voice).some(value => selected.includes(value));
  });
}

/** Adds the value, or takes it away. */
export const toggled = <Value>(values: readonly Value[], value: Value): Value[] =>
  values.includes(value) ? values.filter(other => other !== value) : [...values, value];
