/*
 * Offers flags as stickers, with the country data imported only when first needed. Searching goes
 * by region or by text, while an image address is derived from the id alone and needs no data.
 */
import { editorLog } from '../../log';
import type { StickerItem, StickerProvider } from '../records';
import { buildStickerId, parseStickerId } from '../stickerId';
import type { Country } from './countries';
import { listing } from './listing';
import { resolveRegionQuery } from './regions';

const FLAGS_SEARCH_LIMIT = 100;

export const flagImageUrl = ({ code }: { code: string }) =>
  `./flags/${encodeURIComponent(code.toLowerCase())}.svg`;

let loading: Promise<readonly Country[]> | undefined;

export function loadCountries(): Promise<readonly Country[]> {
  // The promise is shared by all callers. A failed import is logged and kept as an empty list, so
  // it isn't tried again.
  loading ??= import('./countries').then(
    ({ COUNTRIES }) => COUNTRIES,
    error => {
      editorLog.error('Failed to load countries dataset:', error);
      return [];
    },
  );
  return loading;
}

async function find(query: string): Promise<Country[]> {
  const regions = resolveRegionQuery(query);
  // A query that names a region replaces the text search: 'europe' gives the flags of its four
  // regions and compares no names or codes. The empty query names no region and matches every
  // flag.
  return (await loadCountries()).filter(({ code, name, region }) =>
    regions ? region && regions.has(region) : [name, code].some(text => text.toLowerCase().includes(query)),
  );
}

function toItem(country: Country): StickerItem {
  // Ids carry the code in upper case and flagImageUrl lowers it: 'cn' becomes 'flags:CN' and
  // './flags/cn.svg'.
  const code = country.code.toUpperCase();
  return {
    id: buildStickerId({ providerId: 'flags', providerValue: code }),
    provider: 'flags',
    name: country.name,
    previewUrl: flagImageUrl({ code }),
    metadata: { code, region: country.region ?? null },
  };
}

export const flagsProvider: StickerProvider = {
  id: 'flags',
  ...listing({ find, toItem, searchLimit: FLAGS_SEARCH_LIMIT }),
  resolveUrl: ({ stickerId }) => flagImageUrl({ code: parseStickerId(stickerId).providerValue }),
};
