import { allocateSequentialId, freeName, freeOrdinalName, idsOf } from '../document/names';
import { addVectors } from '../document/vectors';
import {
  type DirectorAsset,
  type DirectorCamera,
  type DirectorDeskProject,
  type DirectorObject,
  type DirectorProject,
  isCameraObject,
  isCharacter,
  isPrimitive,
  type Vec3,
} from '../records';
import type { DirectorClipboardEntry } from '../store/records';
import { crowdIdsOf } from './adding';
import { objectAnchorPoint, standAlone } from './anchors';
import { selecting, selectionOf } from './selection';

type Desk = DirectorDeskProject;

/** The shift of each further paste against the copied objects. */
const pasteStep = 0.6;

/** Copies the selected objects, each with its camera and its model. */
export function copySelection(desk: Desk): DirectorClipboardEntry[] {
  const { objects, cameras, assets } = desk.project;
  return selectionOf(desk).flatMap(selected => {
    const object = objects.find(({ id }) => id === selected);
    if (!object) return [];
    const camera =
      object.kind === 'camera' ? cameras.find(({ id }) => id === object.linkedCameraId) : undefined;
    const asset = assets.find(({ id }) => id === object.assetRefId);
    return { object, ...(camera && { camera }), ...(asset && { asset }) };
  });
}

/** The two-digit number behind a copy's name. Names that are only a number, or end with a longer one, don't match. */
const copyNumber = /(?<=\D)\d\d$/;

/** Gathers the copies of one paste. Each copy's name and number take the earlier ones into account. */
function startPaste({ objects, cameras, assets }: DirectorProject, offset: number) {
  const all = [...objects];
  const allCameras = [...cameras];
  const allAssets = [...assets];
  /** The copies' ids, by those of the originals. */
  const copies = new Map<string, string>();
  const crowds = new Map<string, string>();
  const shift = (point: Vec3) => addVectors(point, [offset, 0, offset]);
  const freshId = (prefix: string, start: number) => allocateSequentialId(idsOf(all), prefix, start);

  function idFor(object: DirectorObject): string {
    if (isCharacter(object)) return freshId('char_paste_', all.filter(isCharacter).length + 1);
    if (isCameraObject(object)) return freshId('cam_object_', all.filter(isCameraObject).length + 1);
    if (isPrimitive(object)) return freshId(`geo_${object.geometryType}_copy_`, all.length + 1);
    return freshId('obj_', all.length + 1);
  }

  function crowdFor(crowdId: string): string {
    const known = crowds.get(crowdId);
    const copy = known ?? allocateSequentialId(crowdIdsOf(all), 'crowd_', 1);
    crowds.set(crowdId, copy);
    return copy;
  }

  /** The id of a copied object's model in the scene. A model that has left the scene with its object is added again. */
  function assetFor(asset: DirectorAsset): string {
    const present = allAssets.filter(({ url }) => url === asset.url);
    const same = present.find(({ id }) => id === asset.id) ?? present[0];
    if (same) return same.id;
    const id = allocateSequentialId(idsOf(allAssets), 'asset_', allAssets.length + 1);
    allAssets.push({ ...asset, id });
    return id;
  }

  function copyCamera(camera: DirectorCamera): DirectorCamera {
    const { transform, targetMode, target } = camera;
    const copy: DirectorCamera = {
      ...camera,
      id: allocateSequentialId(idsOf(allCameras), 'cam_', allCameras.length + 1),
      name: freeOrdinalName('机位', allCameras),
      transform: { ...transform, position: shift(transform.position) },
      target: targetMode === 'manual' ? shift(target) : target,
      lastCaptureUrl: null,
      captures: [],
    };
    allCameras.push(copy);
    return copy;
  }

  function copyObject({ object, camera, asset }: DirectorClipboardEntry): DirectorObject {
    const { transform, crowdId } = object;
    const copiedCamera = camera && copyCamera(camera);
    const copy: DirectorObject = {
      ...object,
      id: idFor(object),
      name: isCharacter(object)
        ? freeOrdinalName('角色', all)
        : freeName(object.name.replace(copyNumber, ''), all),
      ...(crowdId && { crowdId: crowdFor(crowdId) }),
      ...(asset && { assetRefId: assetFor(asset) }),
      transform: { ...transform, position: shift(transform.position) },
      ...(copiedCamera && {
        name: copiedCamera.name,
        linkedCameraId: copiedCamera.id,
        transform: copiedCamera.transform,
      }),
    };
    copies.set(object.id, copy.id);
    all.push(copy);
    return copy;
  }

  /** Aims a copied camera. If its followed object was copied too, the camera follows that copy. */
  function aim(camera: DirectorCamera): DirectorCamera {
    if (camera.targetMode !== 'object' || !camera.targetObjectId) return camera;
    const followedId = copies.get(camera.targetObjectId) ?? camera.targetObjectId;
    const followed = all.find(({ id }) => id === followedId);
    if (!followed) return standAlone(camera);
    return { ...camera, targetObjectId: followedId, target: objectAnchorPoint(followed) };
  }

  return {
    copyObject,
    crowdIds: () => new Set(crowds.values()),
    finish: () => ({
      assets: allAssets,
      objects: all,
      cameras: [...cameras, ...allCameras.slice(cameras.length).map(aim)],
    }),
  };
}

/** Pastes the clipboard's objects and selects them. `turn` counts the pastes since they were copied. */
export function pasteEntries(desk: Desk, entries: readonly DirectorClipboardEntry[], turn: number): Desk {
  if (entries.length === 0) return desk;
  const { project } = desk;
  const paste = startPaste(project, pasteStep * turn);
  const pasted = entries.map(paste.copyObject);
  const [crowdId, ...otherCrowds] = paste.crowdIds();
  const last = pasted.at(-1);
  return {
    ...desk,
    ...selecting(idsOf(pasted), otherCrowds.length === 0 ? crowdId : undefined),
    project: {
      ...project,
      ...paste.finish(),
      activeCameraId: (last?.kind === 'camera' && last.linkedCameraId) || project.activeCameraId,
    },
  };
}
