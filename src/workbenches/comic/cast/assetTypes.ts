import type { ComicAsset } from '../records';

export const assetTypes = [
  { value: 'character', label: '角色' },
  { value: 'scene', label: '场景' },
  { value: 'prop', label: '道具' },
] as const;

/** The assets under the names of their types, as far as there are any. The cover of an earlier version is none. */
export const shelvesOf = (assets: readonly ComicAsset[]) =>
  assetTypes
    .map(({ value, label }) => ({
      label,
      own: assets.filter(({ id, type }) => type === value && id !== 'cover_asset'),
    }))
    .filter(({ own }) => own.length > 0);
