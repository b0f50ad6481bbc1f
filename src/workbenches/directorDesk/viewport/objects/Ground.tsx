/*
 * Draws the scene's ground as a flat square at the height set in the project.
 */
import { useDirectorStore } from '../../store/director';

const size = 200;
/** The ground's highest opacity over a backdrop, which must show through. */
const mostOverPanorama = 0.1;

export function Ground() {
  const { showGround, groundOpacity, groundHeight } = useDirectorStore(({ project }) => project.scene);
  // An id without its asset doesn't count as a backdrop. With one, an opacity of 0.8 is cut to
  // 0.1, while 0.05 stays.
  const hasPanorama = useDirectorStore(({ project: { assets, panoramaAssetId } }) =>
    assets.some(({ id }) => id === panoramaAssetId),
  );
  if (!showGround) return null;
  // The polygon offset pushes the ground back in depth, so that things lying on it don't flicker.
  return (
    <mesh rotation-x={-Math.PI / 2} position-y={groundHeight}>
      <planeGeometry args={[size, size]} />
      <meshLambertMaterial
        color="#303640"
        transparent
        opacity={hasPanorama ? Math.min(groundOpacity, mostOverPanorama) : groundOpacity}
        polygonOffset
        polygonOffsetFactor={1}
        polygonOffsetUnits={1}
      />
    </mesh>
  );
}
