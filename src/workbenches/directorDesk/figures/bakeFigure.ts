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

/** Materials that keep their own colour, whatever colour the figure has. */
const ownColours = new Set(['feature', 'SK_Mannequin_M_UE4Man_ChestLogo']);
const white = new Color(1, 1, 1);

/** One mesh as it stands now, skinned and posed, in the space of its root. */
function bakeMesh(mesh: Mesh): BufferGeometry {
  const { position, normal } = mesh.geometry.attributes as {
    position: BufferAttribute;
    normal?: BufferAttribute;
  };
  const point = new Vector3();
  const points = new Float32Array(position.count * 3);
  const colours = new Uint8Array(position.count * 3);
  const { name, color } = mesh.material as MeshStandardMaterial;
  const bytes = (ownColours.has(name) ? color : white).toArray().map(part => Math.round(part * 255));
  for (let index = 0; index < position.count; index++) {
    mesh
      .getVertexPosition(index, point)
      .applyMatrix4(mesh.matrixWorld)
      .toArray(points, index * 3);
    colours.set(bytes, index * 3);
  }
  const baked = new BufferGeometry();
  baked.setAttribute('position', new BufferAttribute(points, 3));
  baked.setAttribute('color', new BufferAttribute(colours, 3, true));
  baked.setIndex(mesh.geometry.index);
  if (mesh instanceof SkinnedMesh || !normal) {
    // The bones also stretch the skin, so what the file says of its normals no longer holds.
    baked.computeVertexNormals();
  } else {
    baked.setAttribute(
      'normal',
      normal.clone().applyNormalMatrix(mesh.normalMatrix.getNormalMatrix(mesh.matrixWorld)),
    );
  }
  return baked;
}

/** All that a figure shows, as one plain geometry: drawn, measured and hit without its skeleton. */
export function bakeFigure(root: Object3D): BufferGeometry {
  root.updateMatrixWorld(true);
  const parts: BufferGeometry[] = [];
  root.traverse(object => {
    if (object instanceof Mesh) parts.push(bakeMesh(object));
  });
  return mergeGeometries(parts);
}
