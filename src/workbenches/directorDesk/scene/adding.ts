import { cameraBodyFromView } from '../document/cameraViews';
import { createStandingRig, defaultBodyType } from '../document/defaults';
import { allocateSequentialId, idsOf, ordinalName } from '../document/names';
import { addVectors, roundVector, transformAt } from '../document/vectors';
import {
  type CameraSnapshot,
  type DirectorCamera,
  type DirectorDeskProject,
  type DirectorObject,
  type GeometryType,
  isCharacter,
  isPrimitive,
  type Vec3,
} from '../records';
import { normalizeBodyType } from './rig';
import { selecting } from './selection';

type Desk = DirectorDeskProject;

/** In the order in which they are offered. */
export const primitivePresets: readonly { geometryType: GeometryType; label: string }[] = [
  { geometryType: 'box', label: '立方体' },
  { geometryType: 'sphere', label: '球体' },
  { geometryType: 'cylinder', label: '圆柱体' },
  { geometryType: 'torus', label: '环状体' },
  { geometryType: 'cone', label: '圆锥' },
  { geometryType: 'pyramid', label: '棱锥' },
];

const characterColors = [
  '#4F8EF7',
  '#E0524D',
  '#E91E63',
  '#F2A900',
  '#9C4DCC',
  '#12B886',
  '#00B8D9',
  '#FF7A45',
] as const;

const shown = { visible: true, locked: false };

/** The scene with these objects in it, selected. */
const addObjects = (desk: Desk, added: DirectorObject[], crowdId?: string): Desk => ({
  ...desk,
  ...selecting(idsOf(added), crowdId),
  project: { ...desk.project, objects: [...desk.project.objects, ...added] },
});

/** The first colour that nobody wears. */
function nextColor(characters: readonly DirectorObject[]): string {
  const worn = new Set(characters.map(({ color }) => color));
  const free = characterColors.find(color => !worn.has(color));
  return free ?? characterColors[characters.length % characterColors.length] ?? characterColors[0];
}

function createCharacter(
  objects: readonly DirectorObject[],
  bodyType: string,
  position: Vec3,
  crowd?: Pick<DirectorObject, 'crowdId' | 'crowdLabel'>,
): DirectorObject {
  const characters = objects.filter(isCharacter);
  const number = characters.length + 1;
  return {
    id: allocateSequentialId(idsOf(objects), 'char_preset_', number),
    name: ordinalName('角色', number),
    kind: 'character',
    ...shown,
    bodyType: normalizeBodyType(bodyType),
    color: nextColor(characters),
    ...crowd,
    transform: transformAt(position),
    characterRig: createStandingRig(),
  };
}

/** Rows of four, alternating to both sides. */
function freePlace(objects: readonly DirectorObject[]): Vec3 {
  const index = objects.filter(object => isCharacter(object) && object.id.startsWith('char_preset_')).length;
  const place = index % 4;
  const side = place % 2 === 0 ? -1 : 1;
  return [side * Math.ceil((place + 1) / 2) * 1.25, 0, 0.8 * Math.floor(index / 4)];
}

export function addPresetCharacter(desk: Desk, bodyType: string = defaultBodyType, position?: Vec3): Desk {
  const { objects } = desk.project;
  return addObjects(desk, [createCharacter(objects, bodyType, position ?? freePlace(objects))]);
}

export interface CrowdRequest {
  bodyType?: string;
  rows: number;
  columns: number;
  spacing: number;
}

/** The places of a grid around its middle, row by row. */
function gridPlaces(rows: number, columns: number, spacing: number): Vec3[] {
  const along = (index: number, count: number) => (index - (count - 1) / 2) * spacing;
  return Array.from({ length: rows * columns }, (_, index) =>
    roundVector([along(index % columns, columns), 0, along(Math.floor(index / columns), rows)], 4),
  );
}

/** A crowd on a grid, behind whoever stands there already. */
export function addCrowdCharacters(desk: Desk, request: CrowdRequest): Desk {
  const { bodyType = defaultBodyType, rows, columns } = request;
  const spacing = Math.max(0.1, request.spacing);
  const { objects } = desk.project;
  const crowdId = allocateSequentialId(crowdIdsOf(objects), 'crowd_', 1);
  const depths = objects.filter(isCharacter).map(({ transform }) => transform.position[2]);
  const base = roundVector([0, 0, (depths.length > 0 ? Math.max(...depths) : 0) + 2 * spacing], 4);
  const members: DirectorObject[] = [];
  for (const place of gridPlaces(Math.max(1, rows), Math.max(1, columns), spacing)) {
    const crowd = { crowdId, crowdLabel: `群众（${rows}x${columns}）` };
    const position = roundVector(addVectors(base, place), 4);
    members.push(createCharacter([...objects, ...members], bodyType, position, crowd));
  }
  return addObjects(desk, members, crowdId);
}

export const crowdIdsOf = (objects: readonly DirectorObject[]) =>
  objects.flatMap(({ crowdId }) => crowdId ?? []);

export function addGeometryPrimitive(desk: Desk, geometryType: GeometryType): Desk {
  const { objects } = desk.project;
  const primitives = objects.filter(isPrimitive);
  const index = primitives.length;
  const alike = primitives.filter(object => object.geometryType === geometryType).length;
  const label = primitivePresets.find(preset => preset.geometryType === geometryType)?.label ?? '几何模型';
  return addObjects(desk, [
    {
      id: allocateSequentialId(idsOf(objects), `geo_${geometryType}_`, index + 1),
      name: alike === 0 ? label : ordinalName(label, alike + 1),
      kind: 'prop',
      ...shown,
      geometryType,
      color: '#d7e7ff',
      transform: transformAt(
        roundVector([1.15 * (index % 4) - 1.725, 0, 0.75 * Math.floor(index / 4) + 1.15]),
      ),
    },
  ]);
}

/** A camera that sees what the view shows. It becomes the active one. */
export function addCameraShot(desk: Desk, view?: CameraSnapshot): Desk {
  const { cameras, objects } = desk.project;
  const number = cameras.length + 1;
  const name = ordinalName('机位', number);
  const transform = transformAt(view ? cameraBodyFromView(view) : roundVector([1.2 * number, 2.2, 9]));
  const camera: DirectorCamera = {
    id: allocateSequentialId(idsOf(cameras), 'cam_', number),
    name,
    fov: view?.fov ?? 50,
    transform,
    targetMode: 'manual',
    target: view?.target ?? [0, 1.2, 0],
    lastCaptureUrl: null,
    captures: [],
  };
  const body: DirectorObject = {
    id: allocateSequentialId(idsOf(objects), 'cam_object_', number),
    name,
    kind: 'camera',
    ...shown,
    linkedCameraId: camera.id,
    transform,
  };
  const added = addObjects(desk, [body]);
  return {
    ...added,
    project: { ...added.project, cameras: [...cameras, camera], activeCameraId: camera.id },
  };
}
