import type { RootState } from '@react-three/fiber';
import type { Object3D, PerspectiveCamera } from 'three';
import { hasGraphicsCard } from '@/kit/graphicsCard';
import type { Vec3 } from '../../records';
import type { AspectFrameRect } from '../aspectFrame';
import type { SceneLabel } from '../objects/sceneLabels';
import { projectOnto } from '../view/pictureRegion';
import { paintCaptureLabels } from './captureLabels';

export interface Picture {
  canvas: HTMLCanvasElement;
  position: Vec3;
}

interface PictureOptions {
  /** The part of the view to take, in CSS pixels. */
  region: AspectFrameRect;
  labels: readonly SceneLabel[];
  /** The eyes of a ring around a point. Without a ring, only the present view is taken. */
  ring?: { center: Vec3; eyes: readonly Vec3[] };
}

/** The least length of a picture's longer side: some film models refuse smaller pictures. */
const leastPixels = 1920;

/** Hides the handles, grids and other aids. Answers how to show them again. */
function hideAids(scene: Object3D): () => void {
  const aids: Object3D[] = [];
  scene.traverse(object => {
    if (object.userData.hideFromViewportCapture && object.visible) aids.push(object);
  });
  for (const aid of aids) aid.visible = false;
  return () => {
    for (const aid of aids) aid.visible = true;
  };
}

/**
 * Takes pictures of the scene as it is on the screen. All are taken before the next frame, so that nobody sees the
 * camera move. They are drawn on the screen's own canvas, since colours differ on any other.
 */
export function takePictures(
  { gl, scene, size, invalidate }: Pick<RootState, 'gl' | 'scene' | 'size' | 'invalidate'>,
  camera: PerspectiveCamera,
  { region, labels, ring }: PictureOptions,
): Picture[] {
  const ratio = gl.getPixelRatio();
  // Drawn twice as large and scaled down, edges are smooth without the card's help.
  const finer = hasGraphicsCard() ? 1 : 2;
  const scale = Math.max(ratio, leastPixels / Math.max(region.width, region.height));
  const width = Math.max(1, Math.round(region.width * scale));
  const height = Math.max(1, Math.round(region.height * scale));
  const [position, turn, up] = [camera.position.clone(), camera.quaternion.clone(), camera.up.clone()];

  function take(): Picture {
    gl.render(scene, camera);
    const canvas = document.createElement('canvas');
    Object.assign(canvas, { width, height });
    const context = canvas.getContext('2d');
    if (!context) throw new Error('截图失败：无法生成图片');
    context.imageSmoothingQuality = 'high';
    context.drawImage(gl.domElement, 0, 0, canvas.width, canvas.height);
    paintCaptureLabels(context, { camera, labels, scale });
    return { canvas, position: camera.position.toArray() };
  }

  const showAids = hideAids(scene);
  try {
    gl.setPixelRatio(finer);
    gl.setSize(width, height, false);
    projectOnto(camera, { ...region, left: 0, top: 0 }, region);
    if (!ring) return [take()];
    // A camera that looks down has a tilted up vector, with which the scene would lean in views from its sides.
    camera.up.set(0, 1, 0);
    return ring.eyes.map(eye => {
      camera.position.set(...eye);
      camera.lookAt(...ring.center);
      return take();
    });
  } finally {
    showAids();
    camera.position.copy(position);
    camera.quaternion.copy(turn);
    camera.up.copy(up);
    projectOnto(camera, region, size);
    gl.setPixelRatio(ratio);
    gl.setSize(size.width, size.height, false);
    gl.render(scene, camera);
    invalidate();
  }
}
