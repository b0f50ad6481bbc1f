/*
 * Edits the camera records of a desk and keeps their captures numbered. Changes to one camera go
 * through `changeCamera`, which answers the very desk it was given if no camera has the id. Where
 * the capture list is replaced, `withCaptures` sets the last picture's address along with it, so
 * the two stay in step. The input is left untouched, and callers must go on with the desk they get
 * back.
 */
import { mapList } from '@/canvas/model/lists';
import { ordinalName } from '../document/names';
import type { DirectorCamera, DirectorCapture, DirectorDeskProject } from '../records';
import { withProject } from './objects';

type Desk = DirectorDeskProject;

const changeCamera = (desk: Desk, id: string, change: (camera: DirectorCamera) => DirectorCamera): Desk => {
  const cameras = mapList(desk.project.cameras, camera => (camera.id === id ? change(camera) : camera));
  // Relies on `mapList` handing back the same array if no camera was replaced. `updateCamera`
  // compares desks by identity to learn that the id was unknown.
  return cameras === desk.project.cameras ? desk : withProject(desk, { ...desk.project, cameras });
};

/**
 * Changes a camera. The camera's body gets the same transform and name. To follow an object, give `target` as well:
 * `objectAnchorPoint`.
 */
export function updateCamera(desk: Desk, cameraId: string, patch: Partial<DirectorCamera>): Desk {
  const changed = changeCamera(desk, cameraId, camera => ({ ...camera, ...patch }));
  const { transform, name } = patch;
  if ((!transform && name === undefined) || changed === desk) return changed;
  // Holds only the fields that the patch gives, so a change of name alone leaves the body's
  // transform as it is.
  const taken = { ...(transform && { transform }), ...(name !== undefined && { name }) };
  const objects = mapList(changed.project.objects, object =>
    object.linkedCameraId === cameraId ? { ...object, ...taken } : object,
  );
  return withProject(changed, { ...changed.project, objects });
}

const withCaptures = (camera: DirectorCamera, captures: DirectorCapture[]): DirectorCamera => ({
  ...camera,
  captures,
  lastCaptureUrl: captures.at(-1)?.dataUrl ?? null,
});

/** Adds pictures to a camera; without an id, to the active one, else the first. */
export function addCameraCaptures(desk: Desk, cameraId: string | null, images: readonly string[]): Desk {
  if (images.length === 0) return desk;
  const { activeCameraId, cameras } = desk.project;
  // An id that no longer belongs to a camera is passed over like a missing one, and the next
  // candidate is tried.
  const wanted = [cameraId, activeCameraId].find(wanted => cameras.some(({ id }) => id === wanted));
  return changeCamera(desk, wanted ?? cameras[0]?.id ?? '', camera => {
    // Counts on from the highest index, not from the number of captures, so gaps can't lead to a
    // duplicate. With captures 1 and 4 left, two new pictures become 5 and 6; without captures,
    // the first is 1.
    const last = Math.max(0, ...camera.captures.map(({ index }) => index));
    const added = images.map((dataUrl, place): DirectorCapture => {
      const index = last + place + 1;
      return {
        id: ordinalName(`${camera.id}-capture-`, index),
        index,
        name: ordinalName(`${camera.name}-截图`, index),
        dataUrl,
      };
    });
    return withCaptures(camera, [...camera.captures, ...added]);
  });
}

/** Marks pictures as sent to the canvas. */
export function noteSentCaptures(desk: Desk, urls: readonly string[]): Desk {
  // Hands back the same capture if nothing changes, so that cameras without newly sent pictures
  // keep their identity below.
  const note = (capture: DirectorCapture) =>
    urls.includes(capture.dataUrl) && !capture.isSent ? { ...capture, isSent: true } : capture;
  const cameras = mapList(desk.project.cameras, camera => {
    const captures = mapList(camera.captures, note);
    return captures === camera.captures ? camera : { ...camera, captures };
  });
  return withProject(desk, { ...desk.project, cameras });
}

/** The captures that were never sent to the canvas. */
export const newCaptures = (captures: readonly DirectorCapture[]): readonly DirectorCapture[] =>
  captures.filter(({ isSent }) => !isSent);

export const updateCameraCaptures = (desk: Desk, cameraId: string, captures: DirectorCapture[]): Desk =>
  changeCamera(desk, cameraId, camera => withCaptures(camera, captures));
