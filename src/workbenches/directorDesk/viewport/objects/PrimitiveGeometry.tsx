/*
 * Draws one of a fixed set of basic shapes as a mesh with a plain, matt material. A table gives
 * the geometry and a height that lifts the centred shape until its lowest point is at 0: the
 * cylinder is 1.2 high and rises by 0.6, while the ring is laid flat and rises by its tube's
 * radius of 0.14.
 */
import type { ReactElement } from 'react';
import type { GeometryType, Vec3 } from '../../records';

/** The primitives' geometries, each standing on its object's origin. */
const shapes: Record<GeometryType, { height: number; turn?: Vec3; geometry: ReactElement }> = {
  box: { height: 0.5, geometry: <boxGeometry args={[1, 1, 1]} /> },
  sphere: { height: 0.55, geometry: <sphereGeometry args={[0.55, 32, 16]} /> },
  cylinder: { height: 0.6, geometry: <cylinderGeometry args={[0.45, 0.45, 1.2, 32]} /> },
  torus: { height: 0.14, turn: [Math.PI / 2, 0, 0], geometry: <torusGeometry args={[0.45, 0.14, 16, 48]} /> },
  cone: { height: 0.55, geometry: <coneGeometry args={[0.5, 1.1, 32]} /> },
  pyramid: { height: 0.55, geometry: <coneGeometry args={[0.55, 1.1, 4]} /> },
};

export function PrimitiveGeometry({
  geometryType,
  color = '#d7e7ff',
}: {
  geometryType: GeometryType;
  color?: string;
}) {
  // A type without an entry is drawn as a box, and the mesh is then named after the box too.
  const { height, turn, geometry } = shapes[geometryType] ?? shapes.box;
  return (
    <mesh
      name={`geometry-${geometryType in shapes ? geometryType : 'box'}`}
      position-y={height}
      rotation={turn}
    >
      {geometry}
      <meshStandardMaterial color={color} metalness={0.02} roughness={0.68} />
    </mesh>
  );
}
