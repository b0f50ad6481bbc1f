import { useEffect, useEffectEvent } from 'react';
import { BackSide, type Camera, DoubleSide, MathUtils, type Object3D, type Side, type Texture } from 'three';
import type { PixelSize } from '@/storage/media/naturalSize';
import { isEquirectangular } from '../../figures/panoramaPixels';
import type { DirectorAsset } from '../../records';
import { useDirectorStore } from '../../store/director';
import { LoadingPart } from '../../store/loading';
import { usePanoramaTexture } from './usePanoramaTexture';

const skyRadius = 100;
const smallestDome = 10;

/** The height of a flat backdrop in degrees: a little more than the director's view, so that it fills that. */
const pictureAngle = 64;

/**
 * Shows a picture that is no panorama, at the size at which a lens would have seen it. Its texture is mirrored for the
 * inside of a sphere.
 */
function FlatPicture({ texture, distance }: { texture: Texture; distance: number }) {
  const { width, height } = texture.image as PixelSize;
  const upright = 2 * distance * Math.tan(MathUtils.degToRad(pictureAngle / 2));
  return (
    <mesh
      name="picture-backdrop"
      position-z={-distance}
      scale={[-upright * (width / height), upright, 1]}
      renderOrder={-1000}
      frustumCulled={false}
    >
      <planeGeometry />
      <BackdropMaterial texture={texture} side={DoubleSide} />
    </mesh>
  );
}

const BackdropMaterial = ({ texture, side }: { texture: Texture; side: Side }) => (
  <meshBasicMaterial
    key={texture.uuid}
    map={texture}
    side={side}
    depthWrite={false}
    depthTest={false}
    toneMapped={false}
  />
);

/** Moves the sky to the eye of the camera that draws, so that it is infinitely far away. */
function surroundEye(this: Object3D, _renderer: unknown, _scene: unknown, camera: Camera) {
  this.matrixWorld.setPosition(camera.position);
}

interface PanoramaProps {
  asset: DirectorAsset;
  radius: number;
  /** The backdrop's rotation in degrees. */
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
  if (!texture) return hasFailed ? null : <LoadingPart />;
  const isDome = asset.projectionMode === 'backdrop';
  const distance = Math.max(smallestDome, radius);
  const { width, height } = texture.image as PixelSize;
  if (isDome && !isEquirectangular(width, height))
    return (
      <group rotation-y={MathUtils.degToRad(yaw)}>
        <FlatPicture texture={texture} distance={distance} />
      </group>
    );
  return (
    <mesh
      name={isDome ? 'panorama-backdrop-dome' : 'panorama-sky'}
      rotation-y={MathUtils.degToRad(yaw + 90)}
      renderOrder={-1000}
      frustumCulled={false}
      {...(!isDome && { onBeforeRender: surroundEye })}
    >
      <sphereGeometry args={[isDome ? distance : skyRadius, 96, 64]} />
      <BackdropMaterial texture={texture} side={BackSide} />
    </mesh>
  );
}

/**
 * The background of the scene: a colour or a picture. A panorama is an endless sky; any other picture is a dome around
 * the scene, or a wall behind it.
 */
export function PanoramaBackdrop({ onFailure }: Pick<PanoramaProps, 'onFailure'>) {
  const { backgroundColor, panoramaRadius, panoramaYaw } = useDirectorStore(({ project }) => project.scene);
  const asset = useDirectorStore(({ project: { assets, panoramaAssetId } }) =>
    assets.find(({ id }) => id === panoramaAssetId),
  );
  return (
    <>
      <color attach="background" args={[backgroundColor]} />
      {asset && <Panorama asset={asset} radius={panoramaRadius} yaw={panoramaYaw} onFailure={onFailure} />}
    </>
  );
}
