import { isRecord } from '@/common/isRecord';
import { readJsonSetting, settingsKeys, writeJsonSetting } from '@/common/settings';
import { isFilledText } from '@/common/texts';
import type { DirectorAsset, DirectorProject } from '../records';
import { allocateSequentialId, idsOf } from './names';

/**
 * The user's own models, shared by all scenes. Each scene counts its assets from one, so their ids mean
 * nothing here: a model is its file.
 */

/** An address of the page's own is dead at the next start. */
const isLocalModel = (value: unknown): value is DirectorAsset =>
  isRecord(value) &&
  isFilledText(value.id) &&
  isFilledText(value.fileName) &&
  isFilledText(value.url) &&
  !value.url.startsWith('blob:') &&
  value.sourceType === 'model' &&
  value.kind !== 'panorama' &&
  value.assetSource === 'local';

const readLocalModels = (): DirectorAsset[] =>
  readJsonSetting<unknown[]>(settingsKeys.directorModels, Array.isArray, []).filter(isLocalModel);

/** Puts a model into the library, if it belongs there. */
export function keepLocalModel(asset: DirectorAsset): void {
  if (!isLocalModel(asset)) return;
  const others = readLocalModels().filter(({ url }) => url !== asset.url);
  writeJsonSetting(settingsKeys.directorModels, [...others, asset]);
}

export function forgetLocalModel({ url }: DirectorAsset): void {
  const models = readLocalModels();
  const others = models.filter(model => model.url !== url);
  if (others.length < models.length) writeJsonSetting(settingsKeys.directorModels, others);
}

/**
 * The scene with the files that its backdrop and its objects need, also the deleted ones. The library's others show beside
 * it, and would travel to whoever gets the project.
 */
export function withUsedAssets(project: DirectorProject): DirectorProject {
  const { objects, recycleBin, panoramaAssetId } = project;
  // What left the scene with its last object lies in the bin itself.
  const deleted = recycleBin.flatMap(entry =>
    entry.objects.filter(({ assetRefId }) => entry.assets.every(({ id }) => id !== assetRefId)),
  );
  const used = new Set([panoramaAssetId, ...[...objects, ...deleted].map(({ assetRefId }) => assetRefId)]);
  return { ...project, assets: project.assets.filter(({ id }) => used.has(id)) };
}

/** The scene with every model of the library among its assets. */
export function mergeLocalModels(project: DirectorProject): DirectorProject {
  const assets = [...project.assets];
  for (const model of readLocalModels()) {
    if (assets.some(({ url }) => url === model.url)) continue;
    assets.push({ ...model, id: allocateSequentialId(idsOf(assets), 'asset_', assets.length + 1) });
  }
  return assets.length > project.assets.length ? { ...project, assets } : project;
}
