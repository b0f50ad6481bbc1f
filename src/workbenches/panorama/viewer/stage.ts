import { PerspectiveCamera, Scene, type Texture, type Vector3, WebGLRenderer } from 'three';
import { blobToDataUrl } from '@/common/blobToDataUrl';
import { hasGraphicsCard } from '@/kit/graphicsCard';
import { renderImagePlan } from '@/storage/media/output/renderImagePlan';
import { renderSceneToBitmap } from '../../three/renderTargets';

/**
 * The pixel ratio while the view turns on a machine without a graphics card: a quarter of the points. At rest all are
 * drawn.
 */
const turningRatio = 0.5;
const restMs = 160;

export interface CaptureOptions {
  /** The direction of the view, as a unit vector. */
  direction: Vector3;
  /** The vertical angle of view, in degrees. */
  fov: number;
  width: number;
  height: number;
  srgb?: boolean;
  type: string;
  quality?: number;
  /** An aspect ratio. The centre of the picture is cut to it. */
  shape?: number;
}

export interface Stage {
  renderer: WebGLRenderer;
  scene: Scene;
  camera: PerspectiveCamera;
  canvas: HTMLCanvasElement;
  /** Draws the scene with the next frame. */
  draw(): void;
  /** The size in pixels of the drawn view at rest. */
  bufferSize(): { width: number; height: number };
  /** Takes a picture. Resolves when the view was drawn; `url` follows when the picture is encoded. */
  capture(options: CaptureOptions): Promise<{ url: Promise<string> }>;
  dispose(): void;
}

export interface Capture {
  title: string;
  imageUrl: string;
}

/** Takes four views one after the other. The earlier ones are encoded meanwhile. */
export async function takeFour(
  title: string,
  take: (quarter: number) => Promise<{ url: Promise<string> }>,
): Promise<Capture[]> {
  const urls: Promise<string>[] = [];
  for (let quarter = 0; quarter < 4; quarter++) urls.push((await take(quarter)).url);
  return (await Promise.all(urls)).map((imageUrl, at) => ({ title: `${title} ${at + 1}`, imageUrl }));
}

/** Opens a scene that is seen from its centre and fills an element. */
export function openStage(element: HTMLElement, fov: number): Stage {
  const isFast = hasGraphicsCard();
  const renderer = new WebGLRenderer({ antialias: isFast, alpha: true, preserveDrawingBuffer: true });
  const restRatio = isFast ? Math.min(devicePixelRatio, 2) : 1;
  const scene = new Scene();
  const camera = new PerspectiveCamera(fov, 1, 0.01, 2000);
  const canvas = renderer.domElement;
  canvas.style.touchAction = 'none';
  element.replaceChildren(canvas);
  let frame = 0;
  let rest: ReturnType<typeof setTimeout> | undefined;
  let isDisposed = false;

  function render(ratio: number) {
    if (renderer.getPixelRatio() !== ratio) renderer.setPixelRatio(ratio);
    renderer.render(scene, camera);
  }

  function draw() {
    if (isDisposed) return;
    clearTimeout(rest);
    if (!isFast) rest = setTimeout(() => render(restRatio), restMs);
    frame ||= requestAnimationFrame(() => {
      frame = 0;
      render(isFast ? restRatio : turningRatio);
    });
  }

  function resize() {
    const [width, height] = [Math.max(1, element.clientWidth), Math.max(1, element.clientHeight)];
    renderer.setSize(width, height);
    camera.aspect = width / height;
    camera.updateProjectionMatrix();
    draw();
  }
  const resizing = new ResizeObserver(resize);
  resizing.observe(element);
  resize();

  return {
    renderer,
    scene,
    camera,
    canvas,
    draw,
    bufferSize: () => ({
      width: Math.round(element.clientWidth * restRatio),
      height: Math.max(1, Math.round(element.clientHeight * restRatio)),
    }),
    async capture({ direction, fov: across, width, height, srgb, type, quality, shape }) {
      const eye = new PerspectiveCamera(across, width / height, camera.near, camera.far);
      eye.lookAt(direction);
      const bitmap = await renderSceneToBitmap(renderer, scene, eye, { width, height, clearColor: 0, srgb });
      const w = shape ? Math.min(width, Math.round(height * shape)) : width;
      const h = shape ? Math.min(height, Math.round(width / shape)) : height;
      const rect = { x: Math.round((width - w) / 2), y: Math.round((height - h) / 2), w, h };
      const pieces = [{ source: 0, rect, dest: { x: 0, y: 0, w, h } }];
      const plan = () => ({ width: w, height: h, type, quality, pieces });
      return { url: renderImagePlan(bitmap, { plan }).then(blobToDataUrl) };
    },
    dispose() {
      isDisposed = true;
      cancelAnimationFrame(frame);
      clearTimeout(rest);
      resizing.disconnect();
      renderer.dispose();
      renderer.forceContextLoss();
      renderer.setSize(0, 0);
      canvas.remove();
    },
  };
}

/** Mirrors a texture, so that its writing runs the other way. */
export function setMirrored(texture: Texture, isMirrored: boolean): void {
  texture.repeat.x = isMirrored ? -1 : 1;
  texture.offset.x = isMirrored ? 1 : 0;
}
