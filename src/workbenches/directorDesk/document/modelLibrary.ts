import { isRecord } from '@/common/isRecord';
import { readJsonSetting, settingsKeys, writeJsonSetting } from '@/common/settings';
import { isFilledText } from '@/common/texts';
import type { DirectorAsset, DirectorProject } from '../records';
import { allocateSequentialId, idsOf } from './names';

/**
 * The user's own models, shared by all scenes. Here a model is known by its file: ids differ between scenes, as each
 * counts its assets from one.
 */

/** Whether an asset can be in the library. A `blob:` address would be dead at the next start. */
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

/** Puts a model into the library if it is the user's own. */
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
 * The scene with only those assets that its backdrop and objects use, deleted objects included. Others from the library
 * would travel to everybody who gets the project.
 */
export function withUsedAssets(project: DirectorProject): DirectorProject {
  const { objects, recycleBin, panoramaAssetId } = project;
  // An asset that left the scene together with its last object is stored in the bin's entry.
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
