/**
 * Makes the figure of the director desk: `npx tsx scripts/drawFigure.ts`. Round cones melt into one skin,
 * which hangs on the bones that figures are shaped and posed by.
 */
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { Document, type Node, NodeIO, type Primitive } from '@gltf-transform/core';
import { Quaternion, Vector3 } from 'three';
import { body } from './directorDesk/body';
import { bones, localPlace, rootMatrix } from './directorDesk/skeleton';
import { blend, distanceTo, meshOf, normalAt, type Surface, simplify } from './directorDesk/surface';

const file = join(import.meta.dirname, '../public/models/ue-mannequin-retopology.glb');
const triangles = 2600;
/** The triangles of each figure in a crowd. */
const fewTriangles = 900;
/**
 * A bone's place in this list is its number in the weights and in JOINTS_0. The inverse bind
 * matrices and the joints of the rig have to follow the same order, so they walk bones too.
 */
const boneNames = [...bones.keys()];

/** How much each bone moves one corner. */
type Weights = Map<number, number>;

/** Gives each corner to the nearest bones, and spreads the weights over the skin, so that joints bend softly. */
function boneWeights({ positions, indices }: Surface, spreading: number): Weights[] {
  const skins = body.map(part => ({ bone: boneNames.indexOf(part.bone), distance: distanceTo(part) }));
  const neighbours = pointsOf(positions).map(() => new Set<number>());
  // Joins each corner to the next in its triangle; the third goes back to the first, so index 5
  // pairs with index 3.
  indices.forEach((corner, index) => {
    const next = indices[index % 3 === 2 ? index - 2 : index + 1] as number;
    neighbours[corner]?.add(next);
    neighbours[next]?.add(corner);
  });
  // Before scaling, a weight is 1 inside a bone's part and about 0.37 at 0.006 away from it. Where
  // a bone has several parts, the nearest counts, so that more parts don't pull harder.
  let weights = pointsOf(positions).map(([x, y, z]) => {
    const near: Weights = new Map();
    for (const { bone, distance } of skins) {
      near.set(bone, Math.max(near.get(bone) ?? 0, Math.exp(-Math.max(0, distance(x, y, z)) / 0.006)));
    }
    return shared(near);
  });
  // Each round adds the neighbours' weights to the corner's own and scales the sum to 1 again. All
  // corners read the weights of the round before, so a bone's influence travels at most one edge
  // per round.
  for (let round = 0; round < spreading; round++) {
    weights = weights.map((own, corner) => {
      const mixed = new Map(own);
      for (const next of neighbours[corner] ?? []) {
        for (const [bone, weight] of weights[next] ?? []) mixed.set(bone, (mixed.get(bone) ?? 0) + weight);
      }
      return shared(mixed);
    });
  }
  return weights;
}

/** The weights with a sum of 1, without those too small to be seen. */
function shared(weights: Weights, most = Number.POSITIVE_INFINITY): Weights {
  // The cut comes before the sum, so that what is kept adds up to 1.
  const kept = [...weights]
    .filter(([, weight]) => weight > 1e-4)
    .sort(([, a], [, b]) => b - a)
    .slice(0, most);
  const sum = kept.reduce((total, [, weight]) => total + weight, 0);
  return new Map(kept.map(([bone, weight]) => [bone, weight / sum]));
}

const pointsOf = (values: Float32Array) =>
  Array.from(
    { length: values.length / 3 },
    (_, index) => [...values.subarray(index * 3, index * 3 + 3)] as [number, number, number],
  );

/** The four bones that count most, as glTF wants them. */
function skinOf(weights: readonly Weights[]) {
  const joints = new Uint8Array(weights.length * 4);
  const shares = new Uint8Array(weights.length * 4);
  weights.forEach((own, corner) => {
    // The bytes must add up to 255, which rounding alone can miss: 0.5, 0.25 and 0.25 would give
    // 128 + 64 + 64 = 256. The order is reversed so that the largest weight comes last and takes
    // what is left, here 127.
    let left = 255;
    [...shared(own, 4)].reverse().forEach(([bone, weight], place, all) => {
      const share = place === all.length - 1 ? left : Math.round(weight * 255);
      left -= share;
      joints[corner * 4 + place] = share ? bone : 0;
      shares[corner * 4 + place] = share;
    });
  });
  return { joints, shares };
}

/**
 * Entry i of weights belongs to the three numbers from i * 3 in positions. 16-bit indices allow at
 * most 65,536 corners.
 */
interface Part {
  positions: Float32Array<ArrayBuffer>;
  weights: Weights[];
  indices: Uint16Array<ArrayBuffer>;
}

/** The part of a surface that some triangles use, without the other corners. */
function pick(
  { positions }: Surface,
  weights: readonly Weights[],
  indices: Uint32Array,
  used = indices,
): Part {
  const points = pointsOf(positions);
  // Corners are renumbered in the order of their first use: 7, 2, 7, 9 becomes 0, 1, 0, 2. Where
  // used is given, it has to contain every corner of indices.
  const kept = [...new Set(used)];
  const places = new Map(kept.map((corner, place) => [corner, place]));
  return {
    positions: new Float32Array(kept.flatMap(corner => points[corner] ?? [])),
    weights: kept.map(corner => weights[corner] ?? new Map()),
    indices: Uint16Array.from(indices, corner => places.get(corner) as number),
  };
}

/** A small mark on the chest, which shows where a figure faces. */
function drawLogo(): Part {
  const around = 14;
  const points = [new Vector3(0, 1.385, 0.2)];
  for (let step = 0; step < around; step++) {
    const angle = (step / around) * 2 * Math.PI;
    points.push(new Vector3(Math.cos(angle) * 0.03, 1.385 + Math.sin(angle) * 0.03, 0.2));
  }
  // Each round moves the point by 0.8 of its distance from the skin, so that it closes in on the
  // surface while x and y stay as they are.
  for (const point of points) {
    // Straight back onto the chest.
    for (let round = 0; round < 40; round++) point.z -= skin(point.x, point.y, point.z) * 0.8;
    // Lifts the mark off the skin, as two surfaces at the same depth would flicker.
    point.addScaledVector(normalAt(skin, point), 0.002);
  }
  // A fan around point 0; the last triangle, 0, 14, 1, closes it. All weight lies on one bone, so
  // the mark moves as one piece.
  return {
    positions: new Float32Array(points.flatMap(point => point.toArray())),
    weights: points.map(() => new Map([[boneNames.indexOf('Bip001_Spine1_05'), 1]])),
    indices: new Uint16Array(
      Array.from({ length: around }, (_, step) => [0, step + 1, ((step + 1) % around) + 1]).flat(),
    ),
  };
}

const skin = blend(body);
const surface = meshOf(skin, new Vector3(-0.56, -0.03, -0.2), new Vector3(0.56, 1.9, 0.36), 0.0105);
const weights = boneWeights(surface, 9);
const seen = await simplify(surface, triangles);
const figure = pick(surface, weights, seen);
/**
 * Starts from the triangles of the finer figure, so that its corners are among those already kept.
 */
const crude = await simplify({ ...surface, indices: seen }, fewTriangles);

const document = new Document();
const buffer = document.createBuffer();
const accessor = (
  type: 'VEC3' | 'VEC4' | 'SCALAR' | 'MAT4',
  array: Float32Array | Uint8Array | Uint16Array,
) => document.createAccessor().setType(type).setArray(array).setBuffer(buffer);
const mesh = document.createMesh('SK_Mannequin');

function addPart(material: string, colour: number, part: Part): Primitive {
  const { joints, shares } = skinOf(part.weights);
  const primitive = document
    .createPrimitive()
    .setMaterial(
      document
        .createMaterial(material)
        .setBaseColorFactor([colour, colour, colour, 1])
        .setMetallicFactor(0.04)
        .setRoughnessFactor(0.68),
    )
    .setIndices(accessor('SCALAR', part.indices))
    .setAttribute('POSITION', accessor('VEC3', part.positions))
    .setAttribute('JOINTS_0', accessor('VEC4', joints))
    .setAttribute('WEIGHTS_0', accessor('VEC4', shares).setNormalized(true));
  mesh.addPrimitive(primitive);
  return primitive;
}

/**
 * The crowd's clone shares the position and weight accessors, so it adds little more than an index
 * list. That list fits them because pick gets seen as the corners used, and so numbers them as it
 * did for figure.
 */
const whole = addPart('SK_Mannequin_M_UE4Man_Body', 0.9, figure);
// Crowds show fewer triangles on the same corners.
mesh.addPrimitive(
  whole
    .clone()
    .setMaterial(document.createMaterial('crowd'))
    .setIndices(accessor('SCALAR', pick(surface, weights, crude, seen).indices)),
);
addPart('SK_Mannequin_M_UE4Man_ChestLogo', 0.03, drawLogo());

const position = new Vector3();
const rotation = new Quaternion();
const scale = new Vector3();
rootMatrix.decompose(position, rotation, scale);
const root = document.createNode('Bip001').setRotation(rotation.toArray()).setScale(scale.toArray());
/**
 * Each matrix takes a corner from the rest pose into its bone's own space, so that moving the bone
 * carries the corner along.
 */
const inverse = new Float32Array(
  [...bones.values()].flatMap(({ world }) => world.clone().invert().toArray()),
);
const rig = document.createSkin('Bip001').setInverseBindMatrices(accessor('MAT4', inverse));
const nodes = new Map<string, Node>();
for (const bone of bones.values()) {
  const place = localPlace(bone);
  const node = document
    .createNode(bone.name)
    .setTranslation(place.position.toArray())
    .setRotation(place.rotation.toArray())
    .setScale(place.scale.toArray().map(value => Math.round(value * 1e6) / 1e6) as [number, number, number]);
  // Parents must come before their children in bones; a child met too early would be left out of
  // the tree without an error.
  (bone.parent ? nodes.get(bone.parent) : root)?.addChild(node);
  nodes.set(bone.name, node);
  rig.addJoint(node);
}
document
  .createScene('figure')
  .addChild(root)
  .addChild(document.createNode('SK_Mannequin').setMesh(mesh).setSkin(rig));

const bytes = await new NodeIO().writeBinary(document);
await mkdir(join(file, '..'), { recursive: true });
await writeFile(file, bytes);
console.log(`${figure.indices.length / 3} triangles, ${Math.round(bytes.length / 1000)} kB`);
