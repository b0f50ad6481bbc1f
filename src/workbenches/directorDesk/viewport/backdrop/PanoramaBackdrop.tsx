import { useEffect, useEffectEvent } from 'react';
import { BackSide, type Camera, MathUtils, type Object3D } from 'three';
import type { DirectorAsset } from '../../records';
import { usePanoramaTexture } from './usePanoramaTexture';

const skyRadius = 100;
const smallestDome = 10;

/** Whoever draws: the sky is as far from every eye. */
function surroundEye(this: Object3D, _renderer: unknown, _scene: unknown, camera: Camera) {
  this.matrixWorld.setPosition(camera.position);
}

interface PanoramaProps {
  asset: DirectorAsset;
  radius: number;
  /** Degrees. */
  yaw: number;
  onFailure(hasFailed: boolean): void;
}

function Panorama({ asset, radius, yaw, onFailure }: PanoramaProps) {
  const { texture, hasFailed } = usePanoramaTexture(asset.url);
  const report = useEffectEvent(onFailure);
  useEffect(() => {
    report(hasFailed);
    return () => report(false);
  }, [hasFailed]);
  if (!texture) return null;
  const isDome = asset.projectionMode === 'backdrop';
  return (
    <mesh
      name={isDome ? 'panorama-backdrop-dome' : 'panorama-sky'}
      rotation-y={MathUtils.degToRad(yaw + 90)}
      renderOrder={-1000}
      frustumCulled={false}
      {...(!isDome && { onBeforeRender: surroundEye })}
    >
      <sphereGeometry args={[isDome ? Math.max(smallestDome, radius) : skyRadius, 96, 64]} />
      <meshBasicMaterial
        key={texture.uuid}
        map={texture}
        side={BackSide}
        depthWrite={false}
        depthTest={false}
        toneMapped={false}
      />
    </mesh>
  );
}

interface PanoramaBackdropProps {
  backgroundColor: string;
  panoramaAsset?: DirectorAsset;
  panoramaRadius: number;
  panoramaYaw: number;
  onFailure(hasFailed: boolean): void;
}

/** Behind the scene: its colour, or a picture. A panorama is a sky without an end, any other picture a dome around the scene. */
export function PanoramaBackdrop({
  backgroundColor,
  panoramaAsset,
  panoramaRadius,
  panoramaYaw,
  onFailure,
}: PanoramaBackdropProps) {
  return (
    <>
      <color attach="background" args={[backgroundColor]} />
      {panoramaAsset && (
        <Panorama asset={panoramaAsset} radius={panoramaRadius} yaw={panoramaYaw} onFailure={onFailure} />
      )}
    </>
  );
}
