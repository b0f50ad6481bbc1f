/*
 * Draws a camera as line segments, turned towards its target, around an unseen box that takes the
 * pointer's events.
 */
import type { ThreeEvent } from '@react-three/fiber';
import { useMemo } from 'react';
import { BufferAttribute, BufferGeometry } from 'three';
import type { DirectorCamera, Vec3 } from '../../records';
import { rigHitBox, rigOrientation, rigSegments } from './rigShape';

interface CameraRigProps {
  camera: DirectorCamera;
  scale?: Vec3;
  onPointerDown?(event: ThreeEvent<PointerEvent>): void;
  onClick?(event: ThreeEvent<MouseEvent>): void;
}

/** Draws a camera of the scene, with its frame. */
export function CameraRig({ camera, scale, ...handlers }: CameraRigProps) {
  const { position } = camera.transform;
  // The shape is the same for every camera, so one geometry lasts for the component's life. Each
  // vertex takes three numbers.
  const lines = useMemo(
    () => new BufferGeometry().setAttribute('position', new BufferAttribute(rigSegments, 3)),
    [],
  );
  // Raycasting ignores visibility, so the hidden box still receives presses that would miss the
  // thin lines. The mark on the group hides the whole rig while pictures are taken.
  return (
    <group
      position={position}
      quaternion={rigOrientation(position, camera.target)}
      scale={scale}
      userData={{ hideFromViewportCapture: true }}
    >
      <mesh name={`${camera.id}-hit-area`} position={rigHitBox.position} visible={false} {...handlers}>
        <boxGeometry args={[...rigHitBox.size]} />
      </mesh>
      <lineSegments geometry={lines}>
        <lineBasicMaterial color="#A9D8FF" transparent opacity={0.92} />
      </lineSegments>
    </group>
  );
}
