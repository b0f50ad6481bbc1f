import { type ThreeEvent, useThree } from '@react-three/fiber';
import { Suspense, use, useEffect, useLayoutEffect, useMemo, useRef } from 'react';
import { Color, Euler, type InstancedMesh, Matrix4, MeshLambertMaterial, Quaternion, Vector3 } from 'three';
import { groupBy } from '@/common/groupBy';
import type { DirectorObject, DirectorTransform } from '../records';
import { nominalFigureHeight } from '../scene/rig';
import { LoadingPart } from '../store/loading';
import { loadFigureModel } from './figureModel';
import { figureShape, holdShape, knownShape, shapeKey } from './figureShapes';

export interface CharacterFiguresProps {
  /** The characters to draw, each at its own transform below the scene's root. */
  characters: readonly DirectorObject[];
  onPointerDown?(event: ThreeEvent<PointerEvent>, character: DirectorObject): void;
  onClick?(event: ThreeEvent<MouseEvent>, character: DirectorObject): void;
}

/** The height of a character's name above its origin, before the character is scaled. */
export const figureLabelHeight = (character: DirectorObject): number =>
  knownShape(character)?.labelY ?? nominalFigureHeight(character.bodyType);

/** A simple material: without a graphics card, a physically based one takes half as long again. */
const material = new MeshLambertMaterial({ vertexColors: true });

const matrixOf = ({ position, rotation, scale }: DirectorTransform) =>
  new Matrix4().compose(
    new Vector3(...position),
    new Quaternion().setFromEuler(new Euler(...rotation)),
    new Vector3(...scale),
  );

/**
 * From this number on, figures are drawn with fewer triangles. They are small then, and a machine without a graphics
 * card feels each triangle.
 */
const crowdSize = 40;

/** Draws all characters of the same look at once. */
function FigureBatch({
  characters,
  isInCrowd,
  onPointerDown,
  onClick,
}: CharacterFiguresProps & { isInCrowd: boolean }) {
  const invalidate = useThree(three => three.invalidate);
  const model = use(loadFigureModel());
  const [first] = characters as [DirectorObject];
  const key = shapeKey(first);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key says all that the shape depends on.
  const shape = useMemo(() => figureShape(model, first), [model, key]);
  const batch = useRef<InstancedMesh>(null);
  const geometry = isInCrowd ? shape.crowdGeometry : shape.geometry;
  const room = 2 ** Math.ceil(Math.log2(characters.length));

  useLayoutEffect(() => holdShape(key, shape), [key, shape]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: with another shape or more room it is another batch.
  useLayoutEffect(() => {
    const made = batch.current;
    return () => void made?.dispose();
  }, [room, geometry]);
  useLayoutEffect(() => {
    const mesh = batch.current;
    if (!mesh) return;
    mesh.count = characters.length;
    characters.forEach(({ transform, color }, index) => {
      mesh.setMatrixAt(index, matrixOf(transform));
      mesh.setColorAt(index, new Color(color ?? '#F3F5F7'));
    });
    mesh.instanceMatrix.needsUpdate = true;
    if (mesh.instanceColor) mesh.instanceColor.needsUpdate = true;
    mesh.computeBoundingSphere();
    invalidate();
  }, [characters, invalidate]);

  const heard =
    <Event extends { instanceId?: number }>(listener?: (event: Event, character: DirectorObject) => void) =>
    (event: Event) => {
      const character = characters[event.instanceId ?? -1];
      if (character) listener?.(event, character);
    };
  return (
    <instancedMesh
      key={`${room} ${geometry.uuid}`}
      ref={batch}
      args={[geometry, material, room]}
      // The shape and the material are shared.
      dispose={null}
      onPointerDown={heard(onPointerDown)}
      onClick={heard(onClick)}
    />
  );
}

/** All characters of the scene, posed. Nothing shows until the figure's file has loaded. */
export function CharacterFigures({ characters, ...listeners }: CharacterFiguresProps) {
  const alike = useMemo(() => groupBy(characters, shapeKey), [characters]);
  // A material that isn't disposed keeps the viewport's renderer in memory, and with it the whole window.
  useEffect(() => () => material.dispose(), []);
  return (
    <Suspense fallback={<LoadingPart />}>
      {[...alike].map(([key, group]) => (
        <FigureBatch key={key} characters={group} isInCrowd={characters.length >= crowdSize} {...listeners} />
      ))}
    </Suspense>
  );
}
