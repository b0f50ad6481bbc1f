import { cameraBodyFromView } from '../document/cameraViews';
import { createStandingRig, defaultBodyType } from '../document/defaults';
import { allocateSequentialId, freeName, freeOrdinalName, idsOf } from '../document/names';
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
import { figureSize, freePlace, primitiveSize } from './freePlace';
import { normalizeBodyType } from './rig';
import { selecting } from './selection';

type Desk = DirectorDeskProject;

/** The primitives in the order in which they are offered. */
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

/** The place for new things while no viewport tells where the user looks. */
const middle: Vec3 = [0, 0, 0];

/** Adds objects to the scene and selects them. */
export const addObjects = (desk: Desk, added: DirectorObject[], crowdId?: string): Desk => ({
  ...desk,
  ...selecting(idsOf(added), crowdId),
  project: { ...desk.project, objects: [...desk.project.objects, ...added] },
});

/** The first colour that no character has. */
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
  return {
    id: allocateSequentialId(idsOf(objects), 'char_preset_', characters.length + 1),
    name: freeOrdinalName('角色', objects),
    kind: 'character',
    ...shown,
    bodyType: normalizeBodyType(bodyType),
    color: nextColor(characters),
    ...crowd,
    transform: transformAt(position),
    characterRig: createStandingRig(),
  };
}

/** Adds a character where the user has pointed, else near the centre of his view. */
export function addPresetCharacter(
  desk: Desk,
  bodyType: string = defaultBodyType,
  { position, near = middle }: { position?: Vec3; near?: Vec3 } = {},
): Desk {
  const { objects } = desk.project;
  const place = position ?? freePlace(objects, near, { width: figureSize, depth: figureSize });
  return addObjects(desk, [createCharacter(objects, bodyType, place)]);
}

export interface CrowdRequest {
  bodyType?: string;
  rows: number;
  columns: number;
  spacing: number;
}

/** The positions of a grid, relative to its centre, row by row. */
function gridPlaces(rows: number, columns: number, spacing: number): Vec3[] {
  const along = (index: number, count: number) => (index - (count - 1) / 2) * spacing;
  return Array.from({ length: rows * columns }, (_, index) =>
    roundVector([along(index % columns, columns), 0, along(Math.floor(index / columns), rows)], 4),
  );
}

/** Adds a crowd on a grid, behind the objects that are there already. */
export function addCrowdCharacters(desk: Desk, request: CrowdRequest, near = middle): Desk {
  const { bodyType = defaultBodyType } = request;
  const [rows, columns] = [Math.max(1, request.rows), Math.max(1, request.columns)];
  const spacing = Math.max(0.1, request.spacing);
  const { objects } = desk.project;
  const crowdId = allocateSequentialId(crowdIdsOf(objects), 'crowd_', 1);
  const size = {
    width: (columns - 1) * spacing + figureSize,
    depth: (rows - 1) * spacing + figureSize,
  };
  const base = freePlace(objects, near, size, { isCrowd: true });
  const members: DirectorObject[] = [];
  for (const place of gridPlaces(rows, columns, spacing)) {
    const crowd = { crowdId, crowdLabel: `群众（${rows}x${columns}）` };
    const position = roundVector(addVectors(base, place), 4);
    members.push(createCharacter([...objects, ...members], bodyType, position, crowd));
  }
  return addObjects(desk, members, crowdId);
}

export const crowdIdsOf = (objects: readonly DirectorObject[]) =>
  objects.flatMap(({ crowdId }) => crowdId ?? []);

export function addGeometryPrimitive(desk: Desk, geometryType: GeometryType, near = middle): Desk {
  const { objects } = desk.project;
  const number = objects.filter(isPrimitive).length + 1;
  const label = primitivePresets.find(preset => preset.geometryType === geometryType)?.label ?? '几何模型';
  return addObjects(desk, [
    {
      id: allocateSequentialId(idsOf(objects), `geo_${geometryType}_`, number),
      name: freeName(label, objects),
      kind: 'prop',
      ...shown,
      geometryType,
      color: '#d7e7ff',
      transform: transformAt(freePlace(objects, near, { width: primitiveSize, depth: primitiveSize })),
    },
  ]);
}

/** Adds a camera with the present view, and makes it the active one. */
export function addCameraShot(desk: Desk, view?: CameraSnapshot): Desk {
  const { cameras, objects } = desk.project;
  const number = cameras.length + 1;
  const name = freeOrdinalName('机位', cameras);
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
