import {
  BufferAttribute,
  BufferGeometry,
  Color,
  Mesh,
  type MeshStandardMaterial,
  type Object3D,
  SkinnedMesh,
  Vector3,
} from 'three';
import { mergeGeometries } from 'three/examples/jsm/utils/BufferGeometryUtils.js';

const unchanged = new Color(1, 1, 1);
const lighter = new Color(1.8, 1.8, 1.8);

/**
 * How a material tints the figure's colour. The mark on the chest is lightened, as a dark one would look like a hole.
 */
function tintOf({ name, color }: MeshStandardMaterial): Color {
  if (name === 'SK_Mannequin_M_UE4Man_ChestLogo') return lighter;
  return name === 'feature' ? color : unchanged;
}

/** One mesh as it stands now, skinned and posed, in the space of its root. */
function bakeMesh(mesh: Mesh): BufferGeometry {
  const { position, normal } = mesh.geometry.attributes as {
    position: BufferAttribute;
    normal?: BufferAttribute;
  };
  const point = new Vector3();
  const points = new Float32Array(position.count * 3);
  const colours = new Float32Array(position.count * 3);
  const tint = tintOf(mesh.material as MeshStandardMaterial);
  for (let index = 0; index < position.count; index++) {
    mesh
      .getVertexPosition(index, point)
      .applyMatrix4(mesh.matrixWorld)
      .toArray(points, index * 3);
    tint.toArray(colours, index * 3);
  }
  const baked = new BufferGeometry();
  baked.setAttribute('position', new BufferAttribute(points, 3));
  baked.setAttribute('color', new BufferAttribute(colours, 3));
  baked.setIndex(mesh.geometry.index);
  if (mesh instanceof SkinnedMesh || !normal) {
    // The bones also stretch the skin, so the file's normals no longer fit.
    baked.computeVertexNormals();
  } else {
    baked.setAttribute(
      'normal',
      normal.clone().applyNormalMatrix(mesh.normalMatrix.getNormalMatrix(mesh.matrixWorld)),
    );
  }
  return baked;
}

/** Bakes a whole figure into one plain geometry, which is drawn, measured and hit without a skeleton. */
export function bakeFigure(root: Object3D): BufferGeometry {
  root.updateMatrixWorld(true);
  const parts: BufferGeometry[] = [];
  root.traverse(object => {
    if (object instanceof Mesh) parts.push(bakeMesh(object));
  });
  return mergeGeometries(parts);
}
