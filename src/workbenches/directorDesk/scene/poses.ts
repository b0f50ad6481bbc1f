/*
 * Poses single figures or whole crowds by changing their rigs. Each exported function pairs a test
 * for the objects meant with a change of the rig, and leaves the walk over the desk to
 * `changeObjects`.
 */
import { posePresets } from '../figures/posePresets';
import type { CharacterRig, DirectorDeskProject, DirectorObject } from '../records';
import { isMemberOf } from './crowds';
import { changeObjects } from './objects';
import type { PoseControlKey } from './rig';

type Desk = DirectorDeskProject;

const isObject = (id: string) => (object: DirectorObject) => object.id === id;

/**
 * Objects without a rig come back as the same reference, which `changeObjects` takes as unchanged.
 */
const changeRig =
  (change: (rig: CharacterRig) => CharacterRig) =>
  (object: DirectorObject): DirectorObject =>
    object.characterRig ? { ...object, characterRig: change(object.characterRig) } : object;

/** Applies a pose preset. An unknown one leaves the joints as they are. */
const pose = (posePresetId: string) => {
  const preset = posePresets.find(({ id }) => id === posePresetId);
  // The preset's controls replace the old ones entirely, so joints turned by hand are lost. They
  // are copied, so that rigs don't share the preset's object.
  return changeRig(rig => ({ ...rig, posePresetId, ...(preset && { controls: { ...preset.controls } }) }));
};

/**
 * The rig keeps its `posePresetId`, even when the joint no longer matches that preset.
 */
const turnJoint = (key: PoseControlKey, value: number) =>
  changeRig(rig => ({ ...rig, controls: { ...rig.controls, [key]: value } }));

export const applyPosePreset = (desk: Desk, id: string, presetId: string): Desk =>
  changeObjects(desk, isObject(id), pose(presetId));

export const applyCrowdPosePreset = (desk: Desk, crowdId: string, presetId: string): Desk =>
  changeObjects(desk, isMemberOf(crowdId), pose(presetId));

export const updatePoseControl = (desk: Desk, id: string, key: PoseControlKey, value: number): Desk =>
  changeObjects(desk, isObject(id), turnJoint(key, value));

export const updateCrowdPoseControl = (
  desk: Desk,
  crowdId: string,
  key: PoseControlKey,
  value: number,
): Desk => changeObjects(desk, isMemberOf(crowdId), turnJoint(key, value));
