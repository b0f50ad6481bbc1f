/*
 * Moves objects, together with the cameras and assets that belong to them, between the scene and a
 * recycle bin inside the project. Deleting gathers everything into one entry, and restoring puts
 * that entry back, with new ids where the old ones are in use. Since entries hold their own
 * records, references between objects, cameras, assets and crowds have to be rewritten together on
 * restoring. Cameras whose pictures an undo would drop end up in the same bin.
 */
import { mapList } from '@/canvas/model/lists';
import { firstFree } from '@/common/numbers';
import { idsOf } from '../document/names';
import type {
  DirectorAsset,
  DirectorCamera,
  DirectorDeskProject,
  DirectorObject,
  DirectorRecycleEntry,
} from '../records';
import { freeCameras, standAlone } from './anchors';
import { withProject } from './objects';
import { selecting } from './selection';

type Desk = DirectorDeskProject;

/**
 * The bin keeps the newest entries. Adding one to a full bin drops the oldest for good.
 */
const mostEntries = 50;

/** The first free id of the form "{prefix}{n}", counting from a number upwards. */
const freeId = (taken: ReadonlySet<string>, prefix: string, from: number) =>
  `${prefix}${firstFree(number => taken.has(`${prefix}${number}`), from)}`;

/**
 * Adds assets that leave the scene now to earlier deletions whose objects need them: otherwise these would be restored
 * empty.
 */
export const withLeavingAssets = (entries: DirectorRecycleEntry[], leaving: readonly DirectorAsset[]) =>
  mapList(entries, entry => {
    // Example: two objects share an asset, and the first is deleted while the second still needs
    // it, so the first entry holds no copy. When the second is deleted the asset leaves the scene,
    // and the first entry gets its copy here.
    const missing = leaving.filter(
      ({ id }) =>
        entry.objects.some(({ assetRefId }) => assetRefId === id) &&
        !entry.assets.some(asset => asset.id === id),
    );
    return missing.length > 0 ? { ...entry, assets: [...entry.assets, ...missing] } : entry;
  });

/** The selection without the removed objects. */
function selectionWithout(desk: Desk, gone: readonly DirectorObject[]) {
  const goneIds = new Set(idsOf(gone));
  const left = desk.selectedObjectIds.filter(id => !goneIds.has(id));
  const { selectedObjectId, selectedCrowdId } = desk;
  const isPrimaryGone = selectedObjectId !== null && goneIds.has(selectedObjectId);
  // If the primary object is gone, the first one still selected takes its place. A single deleted
  // member is enough to end the selection of its crowd.
  return {
    selectedObjectIds: left,
    selectedObjectId: isPrimaryGone ? (left[0] ?? null) : selectedObjectId,
    selectedCrowdId: gone.some(({ crowdId }) => crowdId === selectedCrowdId) ? null : selectedCrowdId,
    directorInspectorMode: 'auto' as const,
  };
}

/** Moves objects into the recycle bin, with their cameras and the assets that no other object uses. */
export function deleteObjectsByIds(desk: Desk, ids: readonly string[], now = Date.now()): Desk {
  const { project } = desk;
  const deleted = project.objects.filter(({ id }) => ids.includes(id));
  if (deleted.length === 0) return desk;
  const objects = project.objects.filter(object => !deleted.includes(object));

  // Objects without a camera add undefined to the set, which matches no camera's id.
  const cameraIds = new Set(deleted.map(({ linkedCameraId }) => linkedCameraId));
  const cameras = freeCameras(
    project.cameras.filter(({ id }) => !cameraIds.has(id)),
    new Set(idsOf(deleted)),
  );
  const isActiveGone = project.activeCameraId !== null && cameraIds.has(project.activeCameraId);

  // Starts with the assets of the deleted objects and strikes out those that a remaining object
  // still uses.
  const released = new Set(deleted.map(({ assetRefId }) => assetRefId));
  for (const { assetRefId } of objects) released.delete(assetRefId);
  // Assets marked as local stay in the project even when their last object goes, so the entry
  // doesn't carry them.
  const leaves = ({ id, assetSource }: { id: string; assetSource?: string }) =>
    released.has(id) && assetSource !== 'local';

  // Cameras are taken from the project as it was, so a deleted camera still knows which object it
  // followed. The id search starts behind the entry count but may have to go on: a full bin
  // holding bin_2 to bin_51 starts at 51 and ends at bin_52.
  const entry: DirectorRecycleEntry = {
    id: freeId(new Set(idsOf(project.recycleBin)), 'bin_', project.recycleBin.length + 1),
    deletedAt: now,
    objects: deleted,
    cameras: project.cameras.filter(({ id }) => cameraIds.has(id)),
    assets: project.assets.filter(leaves),
  };
  return {
    ...desk,
    ...selectionWithout(desk, deleted),
    project: {
      ...project,
      objects,
      cameras,
      activeCameraId: isActiveGone ? (cameras[0]?.id ?? null) : project.activeCameraId,
      assets: project.assets.filter(asset => !leaves(asset)),
      recycleBin: [...withLeavingAssets(project.recycleBin, entry.assets), entry].slice(-mostEntries),
    },
  };
}

/** Gives restored records their old id, or a similar one if that was taken meanwhile. */
function idGiver(records: readonly { id: string }[]) {
  const taken = new Set(idsOf(records));
  return (id: string): string => {
    // If cam_3 is taken, the restored one becomes cam_3_r2, or cam_3_r3 if that is taken as well.
    // Each given id is noted, so records of one entry can't clash with each other.
    const given = taken.has(id) ? freeId(taken, `${id}_r`, 2) : id;
    taken.add(given);
    return given;
  };
}

const mapIds = (records: readonly { id: string }[], give: (id: string) => string) =>
  new Map(records.map(({ id }) => [id, give(id)]));

/**
 * Restores things that were deleted together. If members of a crowd are still in the scene, the restored ones form a
 * crowd of their own.
 */
export function restoreRecycleEntry(desk: Desk, entryId: string): Desk {
  const { project } = desk;
  const entry = project.recycleBin.find(({ id }) => id === entryId);
  if (!entry) return desk;
  const objectIds = mapIds(entry.objects, idGiver(project.objects));
  const cameraIds = mapIds(entry.cameras, idGiver(project.cameras));
  const assetIds = mapIds(entry.assets, idGiver(project.assets));
  // Crowds exist only as ids on their members. They are wrapped as records here so that `idGiver`
  // can treat them like the rest.
  const crowdsOf = (objects: readonly DirectorObject[]) =>
    [...new Set(objects.flatMap(({ crowdId }) => crowdId ?? []))].map(id => ({ id }));
  const crowdIds = mapIds(crowdsOf(entry.objects), idGiver(crowdsOf(project.objects)));

  // An id without a mapping stays as it is: it points to something outside the entry, such as an
  // asset that never left the scene.
  const mapped = (ids: ReadonlyMap<string, string>, id: string) => ids.get(id) ?? id;
  const objects = entry.objects.map((object): DirectorObject => {
    const { id, crowdId, linkedCameraId, assetRefId } = object;
    return {
      ...object,
      id: mapped(objectIds, id),
      ...(crowdId && { crowdId: mapped(crowdIds, crowdId) }),
      ...(linkedCameraId && { linkedCameraId: mapped(cameraIds, linkedCameraId) }),
      ...(assetRefId && { assetRefId: mapped(assetIds, assetRefId) }),
    };
  });
  // Holds the objects in the scene and the restored ones under their new ids. A camera may follow
  // either kind; if its object is in neither, it is set to stand alone.
  const present = new Set([...idsOf(project.objects), ...idsOf(objects)]);
  const cameras = entry.cameras.map((camera): DirectorCamera => {
    const followed = camera.targetObjectId && mapped(objectIds, camera.targetObjectId);
    const restored = { ...camera, id: mapped(cameraIds, camera.id) };
    if (!followed) return restored;
    return present.has(followed) ? { ...restored, targetObjectId: followed } : standAlone(restored);
  });
  const [first] = objects;
  // An entry can hold cameras without any object; the selected objects then stay as they were. The
  // active camera isn't changed by restoring.
  return {
    ...desk,
    ...(first && { ...selecting(idsOf(objects)), selectedObjectId: first.id }),
    selectedCrowdId: null,
    directorInspectorMode: 'auto',
    project: {
      ...project,
      objects: [...project.objects, ...objects],
      cameras: [...project.cameras, ...cameras],
      assets: [
        ...project.assets,
        ...entry.assets.map(asset => ({ ...asset, id: mapped(assetIds, asset.id) })),
      ],
      recycleBin: project.recycleBin.filter(other => other !== entry),
    },
  };
}

/**
 * Moves cameras into the recycle bin if an undo would lose their pictures, since there is no redo. Answers the change,
 * which is to be applied to all earlier steps, too.
 */
export function keepLostCaptures({ project: back }: Desk, { project: present }: Desk): (desk: Desk) => Desk {
  const urlsOf = ({ captures }: DirectorCamera) => captures.map(({ dataUrl }) => dataUrl);
  // `back` is the state after the undo. Pictures in its cameras or in its bin survive, and one
  // picture missing from both is enough to keep the whole camera.
  const known = new Set([back, ...back.recycleBin].flatMap(({ cameras }) => cameras.flatMap(urlsOf)));
  const cameras = present.cameras.filter(camera => urlsOf(camera).some(url => !known.has(url)));
  if (cameras.length === 0) return desk => desk;
  const ids = new Set(idsOf(cameras));
  // The same entry is added to several states whose bins differ, so a number counted from one bin
  // could be taken in another. A random id fits them all. If the camera itself outlives the undo,
  // restoring adds a second one under a new id.
  const entry: DirectorRecycleEntry = {
    id: `bin_${crypto.randomUUID()}`,
    deletedAt: Date.now(),
    objects: present.objects.filter(({ linkedCameraId = '' }) => ids.has(linkedCameraId)),
    cameras,
    assets: [],
  };
  return desk =>
    withProject(desk, {
      ...desk.project,
      recycleBin: [...desk.project.recycleBin, entry].slice(-mostEntries),
    });
}

export const clearRecycleBin = (desk: Desk): Desk =>
  desk.project.recycleBin.length === 0 ? desk : withProject(desk, { ...desk.project, recycleBin: [] });
