import {
  Box3,
  type BufferGeometry,
  LoadingManager,
  type Material,
  Mesh,
  type Object3D,
  Texture,
  Vector3,
} from 'three';
import { FBXLoader } from 'three/examples/jsm/loaders/FBXLoader.js';
import { toCreasedNormals } from 'three/examples/jsm/utils/BufferGeometryUtils.js';
import { createLog } from '@/common/log';
import { readAddressBlob } from '@/storage/media/assetBytes';
import { isShippedProp } from './propCatalog';
import { readObjModel } from './readObjModel';

const log = createLog('DirectorDesk');

export interface Placement {
  position: [x: number, y: number, z: number];
  scale: number;
}

export interface ModelFile {
  root: Object3D;
  placement: Placement;
}

/** The placement that makes a model `size` large and puts it on the ground. */
export function normaliseModelPlacement(box: Box3, size = 2): Placement {
  if (box.isEmpty()) return { position: [0, 0, 0], scale: 1 };
  const largest = Math.max(...box.getSize(new Vector3()).toArray());
  const scale = largest > 0 && Number.isFinite(largest) ? size / largest : 1;
  const centre = box.getCenter(new Vector3());
  return { position: [-centre.x * scale, -box.min.y * scale, -centre.z * scale], scale };
}

const whitePixel = 'data:image/gif;base64,R0lGODlhAQABAIAAAP///wAAACwAAAAAAQABAAACAkQBADs=';

/**
 * Reads an FBX file and waits for the textures inside it. Textures in other files are replaced by a white pixel: they
 * aren't here, and no server may learn of the model by being asked for them.
 */
const parseFbx = (bytes: ArrayBuffer) =>
  new Promise<Object3D>(resolve => {
    const loading = new LoadingManager(() => resolve(root));
    loading.setURLModifier(url => (/^(blob|data):/.test(url) ? url : whitePixel));
    loading.onProgress = url => URL.revokeObjectURL(url);
    loading.itemStart('');
    const root = new FBXLoader(loading).parse(bytes, '');
    loading.itemEnd('');
  });

const meshesOf = (root: Object3D) => {
  const meshes: Mesh[] = [];
  root.traverse(object => {
    if (object instanceof Mesh) meshes.push(object);
  });
  return meshes;
};

const parse = async (fileName: string, bytes: Blob): Promise<Object3D> =>
  /\.obj$/i.test(fileName) ? readObjModel(bytes) : parseFbx(await bytes.arrayBuffer());

/** Reads a model's file. Files that ship with the studio lie beside its page. */
const readBytes = async (url: string): Promise<Blob> => {
  if (!url.startsWith('/')) return readAddressBlob(url, 'application/octet-stream');
  const answer = await fetch(url);
  if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
  return answer.blob();
};

async function readModel(fileName: string, url: string): Promise<ModelFile> {
  const root = await parse(fileName, await readBytes(url));
  const strangers: Object3D[] = [];
  root.traverse(object => {
    if ('isLight' in object || 'isCamera' in object) strangers.push(object);
  });
  // The file's own lights would light the whole scene.
  for (const stranger of strangers) stranger.removeFromParent();
  for (const mesh of meshesOf(root)) {
    if (!mesh.geometry.attributes.normal) mesh.geometry = toCreasedNormals(mesh.geometry, 0.7);
  }
  root.updateMatrixWorld(true);
  // Imported models get a usable size, whatever their units are. The studio's own already fit the figures.
  const placement = isShippedProp(url)
    ? normaliseModelPlacement(new Box3())
    : normaliseModelPlacement(new Box3().setFromObject(root));
  return { root, placement };
}

function release({ root }: ModelFile): void {
  for (const { geometry, material } of meshesOf(root)) {
    (geometry as BufferGeometry).dispose();
    for (const own of [material].flat() as Material[]) {
      for (const value of Object.values(own)) if (value instanceof Texture) value.dispose();
      own.dispose();
    }
  }
}

type Loading = Promise<ModelFile | undefined>;
const files = new Map<string, { loading: Loading; users: number }>();

/** Reads a model's file, once for all objects that show it. Nothing when the file can't be read. */
export function loadModel(fileName: string, url: string): Loading {
  const entry = files.get(url) ?? {
    loading: readModel(fileName, url).catch(error => {
      log.warn('Failed to read a model:', fileName, error);
      return undefined;
    }),
    users: 0,
  };
  files.set(url, entry);
  return entry.loading;
}

/** Forgets files that no object shows, as the viewport was closed while they loaded. */
export function forgetUnseenModels(): void {
  for (const [url, { users }] of files) if (users === 0) files.delete(url);
}

/** Keeps a file in memory until the answered function is called. */
export function holdModel(url: string, loading: Loading): () => void {
  const entry = files.get(url) ?? { loading, users: 0 };
  files.set(url, entry);
  entry.users++;
  return () => {
    if (--entry.users > 0) return;
    files.delete(url);
    void loading.then(file => file && release(file));
  };
}
