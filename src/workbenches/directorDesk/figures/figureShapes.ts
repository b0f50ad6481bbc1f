import { BufferGeometry } from 'three';
import { oncePer } from '@/common/oncePer';
import type { CharacterRig, DirectorObject } from '../records';
import { normalizeBodyType, type PoseControls } from '../scene/rig';
import { bakeFigure } from './bakeFigure';
import { bodyPresetOf } from './bodyPresets';
import type { FigureModel } from './figureModel';
import { buildProceduralFigure } from './proceduralFigure';
import { applyRigBodyAndPose, figureScale } from './riggedFigure';

/** The shape that all figures of one build in one pose share. */
export interface FigureShape {
  geometry: BufferGeometry;
  /** The geometry with fewer triangles, for crowds. */
  crowdGeometry: BufferGeometry;
  /** The height of the name. */
  labelY: number;
}

const labelGap = 0.18;

/** Shapes the rigged figure. In every pose its lowest point touches the ground. */
function shapeRigged(
  { root, rest, crowd }: FigureModel,
  bodyType: unknown,
  controls: PoseControls,
): FigureShape {
  const build = normalizeBodyType(bodyType);
  applyRigBodyAndPose(rest, build, controls);
  const geometry = bakeFigure(root);
  const scale = figureScale(build);
  geometry.scale(scale, scale, scale);
  geometry.computeBoundingBox();
  const [lowest = 0, highest = 0] = [geometry.boundingBox?.min.y, geometry.boundingBox?.max.y];
  geometry.translate(0, -lowest, 0);
  const crowdGeometry = new BufferGeometry();
  Object.assign(crowdGeometry.attributes, geometry.attributes);
  const triangles = [...(geometry.index?.array ?? [])];
  crowdGeometry.setIndex(crowd ? [...crowd.index, ...triangles.slice(crowd.insteadOf)] : triangles);
  return { geometry, crowdGeometry, labelY: highest - lowest + labelGap };
}

function shapeProcedural(bodyType: unknown, controls: PoseControls): FigureShape {
  const geometry = bakeFigure(buildProceduralFigure(bodyType, controls));
  return { geometry, crowdGeometry: geometry, labelY: bodyPresetOf(bodyType).labelAnchorY };
}

type Character = Pick<DirectorObject, 'bodyType' | 'characterRig'>;

const poseKey = oncePer(({ controls }: CharacterRig) => {
  const turned = Object.entries(controls).filter(([, degrees]) => degrees !== 0);
  return turned.sort(([a], [b]) => (a < b ? -1 : 1)).join(' ');
});

/** A key of a character's look. Equal keys mean equal shapes; colours may differ. */
export const shapeKey = ({ bodyType, characterRig }: Character) =>
  `${normalizeBodyType(bodyType)} ${characterRig ? poseKey(characterRig) : ''}`;

const shapes = new Map<string, { shape: FigureShape; users: number }>();

export const knownShape = (character: Character): FigureShape | undefined =>
  shapes.get(shapeKey(character))?.shape;

/** The shape of a character: made once, however many have it. Without a model it is put together from primitives. */
export function figureShape(model: FigureModel | undefined, character: Character): FigureShape {
  const key = shapeKey(character);
  const controls = character.characterRig?.controls ?? {};
  const entry = shapes.get(key) ?? {
    shape: model
      ? shapeRigged(model, character.bodyType, controls)
      : shapeProcedural(character.bodyType, controls),
    users: 0,
  };
  shapes.set(key, entry);
  return entry.shape;
}

/** Keeps a shape in memory until the answered function is called. */
export function holdShape(key: string, shape: FigureShape): () => void {
  const entry = shapes.get(key) ?? { shape, users: 0 };
  shapes.set(key, entry);
  entry.users++;
  return () => {
    if (--entry.users > 0) return;
    shapes.delete(key);
    shape.geometry.dispose();
    shape.crowdGeometry.dispose();
  };
}
