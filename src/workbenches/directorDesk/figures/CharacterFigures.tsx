import type { ThreeEvent } from '@react-three/fiber';
import type { DirectorObject } from '../records';
import { nominalFigureHeight } from '../scene/rig';

export interface CharacterFiguresProps {
  /** Those to draw, each at its own transform below the scene's root. */
  characters: readonly DirectorObject[];
  onPointerDown?(event: ThreeEvent<PointerEvent>, character: DirectorObject): void;
  onClick?(event: ThreeEvent<MouseEvent>, character: DirectorObject): void;
}

/** Where a character's name stands, above its origin and before its own scale. */
export const figureLabelHeight = (character: DirectorObject): number =>
  nominalFigureHeight(character.bodyType);

/** All characters of the scene. */
export function CharacterFigures({ characters, onPointerDown, onClick }: CharacterFiguresProps) {
  return characters.map(character => {
    const { position, rotation, scale } = character.transform;
    const height = nominalFigureHeight(character.bodyType);
    return (
      <group key={character.id} position={position} rotation={rotation} scale={scale}>
        <mesh
          position-y={height / 2}
          onPointerDown={event => onPointerDown?.(event, character)}
          onClick={event => onClick?.(event, character)}
        >
          <boxGeometry args={[0.5, height, 0.3]} />
          <meshStandardMaterial color={character.color} />
        </mesh>
      </group>
    );
  });
}
