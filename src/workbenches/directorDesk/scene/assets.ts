import { allocateSequentialId, freeName, idsOf } from '../document/names';
import { transformAt } from '../document/vectors';
import type { DirectorAsset, DirectorDeskProject, DirectorObject, DirectorProject, Vec3 } from '../records';
import { addObjects } from './adding';
import { freeCameras } from './anchors';
import { withLeavingAssets } from './deletion';
import { freePlace, modelSize } from './freePlace';
import { withProject } from './objects';
import { openSceneInspector, selectionOf } from './selection';

type Desk = DirectorDeskProject;

/** An asset from an importer or the prop library. Its `url` must stay valid after a reload. */
export interface ImportedAsset
  extends Pick<DirectorAsset, 'kind' | 'fileName' | 'name' | 'url' | 'assetSource' | 'projectionMode'> {
  /** Whether a model also gets an object in the scene. The default is true. */
  addToScene?: boolean;
}

const assetNameOf = ({ name, fileName }: DirectorAsset) =>
  name || fileName.replace(/\.(fbx|obj|jpe?g|png|webp)$/i, '');

function addObjectOf(desk: Desk, asset: DirectorAsset, near: Vec3): Desk {
  const { objects } = desk.project;
  const object: DirectorObject = {
    id: allocateSequentialId(idsOf(objects), 'obj_', objects.length + 1),
    name: freeName(assetNameOf(asset), objects),
    kind: asset.kind,
    visible: true,
    locked: false,
    assetRefId: asset.id,
    transform: transformAt(freePlace(objects, near, { width: modelSize, depth: modelSize })),
  };
  return addObjects(desk, [object]);
}

function assetRecord(assets: readonly DirectorAsset[], input: ImportedAsset): DirectorAsset {
  const { kind, fileName, name, url, assetSource = 'local', projectionMode } = input;
  const isPanorama = kind === 'panorama';
  return {
    id: allocateSequentialId(idsOf(assets), 'asset_', assets.length + 1),
    kind,
    sourceType: isPanorama ? 'image' : 'model',
    fileName,
    name,
    url,
    ...(!isPanorama && { assetSource }),
    ...(projectionMode && { projectionMode }),
  };
}

/**
 * Adds an asset to the scene. A panorama becomes the backdrop; a model gets an object, unless `addToScene` is false.
 */
export function addImportedAsset(desk: Desk, input: ImportedAsset, near: Vec3 = [0, 0, 0]): Desk {
  const asset = assetRecord(desk.project.assets, input);
  const project = { ...desk.project, assets: [...desk.project.assets, asset] };
  if (asset.kind === 'panorama') {
    return { ...openSceneInspector(desk), project: { ...project, panoramaAssetId: asset.id } };
  }
  const changed = withProject(desk, project);
  return input.addToScene === false ? changed : addObjectOf(changed, asset, near);
}

export function addObjectFromAsset(desk: Desk, assetId: string, near: Vec3 = [0, 0, 0]): Desk {
  const asset = desk.project.assets.find(({ id }) => id === assetId);
  if (asset?.sourceType !== 'model' || asset.kind === 'panorama') return desk;
  return addObjectOf(desk, asset, near);
}

export function removePanoramaAsset(desk: Desk): Desk {
  const { panoramaAssetId, assets } = desk.project;
  if (panoramaAssetId === null) return desk;
  return withProject(desk, {
    ...desk.project,
    assets: assets.filter(({ id }) => id !== panoramaAssetId),
    panoramaAssetId: null,
  });
}

/** Removes a model and its objects for good, without the recycle bin. */
export function removeImportedAsset(desk: Desk, assetId: string): Desk {
  const { assets, objects, cameras, recycleBin } = desk.project;
  const removed = assets.filter(({ id, sourceType }) => id === assetId && sourceType === 'model');
  if (removed.length === 0) return desk;
  const gone = new Set(idsOf(objects.filter(({ assetRefId }) => assetRefId === assetId)));
  const selected = selectionOf(desk).filter(id => !gone.has(id));
  const { selectedObjectId } = desk;
  const isPrimaryGone = selectedObjectId !== null && gone.has(selectedObjectId);
  return {
    ...desk,
    selectedObjectIds: selected,
    selectedObjectId: isPrimaryGone ? (selected.at(-1) ?? null) : selectedObjectId,
    selectedCrowdId: null,
    project: {
      ...desk.project,
      assets: assets.filter(({ id }) => id !== assetId),
      objects: objects.filter(({ id }) => !gone.has(id)),
      cameras: freeCameras(cameras, gone),
      recycleBin: withLeavingAssets(recycleBin, removed),
    },
  };
}

/** Whether the user has chosen the backdrop himself. Then connected pictures don't replace it. */
export const hasOwnBackdrop = ({
  assets,
  panoramaAssetId,
  takenBackdrop,
  takenBackdropAssetId,
}: DirectorProject): boolean =>
  panoramaAssetId !== null &&
  panoramaAssetId !== takenBackdropAssetId &&
  // Scenes from earlier versions know only the source's address.
  assets.find(({ id }) => id === panoramaAssetId)?.url !== takenBackdrop;

/**
 * Makes the picture that is connected to the node the backdrop. `url` is the file that was made from the picture,
 * `source` the picture's own address.
 */
export function takeBackdrop(
  desk: Desk,
  { url, name, isPanorama = false }: Pick<DirectorAsset, 'url' | 'name'> & { isPanorama?: boolean },
  source: string,
) {
  if (hasOwnBackdrop(desk.project)) return desk;
  const taken = addImportedAsset(removePanoramaAsset(desk), {
    kind: 'panorama',
    name,
    fileName: name,
    url,
    projectionMode: isPanorama ? 'equirectangular' : 'backdrop',
  });
  const takenBackdropAssetId = taken.project.panoramaAssetId ?? undefined;
  return withProject(taken, { ...taken.project, takenBackdrop: source, takenBackdropAssetId });
}
