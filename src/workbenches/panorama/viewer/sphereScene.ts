/*
 * Shows a 2:1 picture on the inside of a sphere, with the camera at its centre, and takes still
 * pictures of what is seen. The stage supplies the renderer, canvas and frame scheduling, while
 * this code adds the texture, the mesh and the pointer handling. One `view` object holds yaw,
 * pitch and fov in degrees, and each change of it runs through `show`, which moves the camera,
 * asks for a frame and reports the new view. Captures copy that state when they start, so later
 * turning doesn't affect them.
 */
import {
  LinearFilter,
  LinearMipmapLinearFilter,
  LinearSRGBColorSpace,
  Mesh,
  MeshBasicMaterial,
  RepeatWrapping,
  SphereGeometry,
  Texture,
  Vector3,
} from 'three';
import { PointerDrag } from '@/kit/pointerDrag';
import { rasterizeImage } from '@/storage/media/output/renderImagePlan';
import { type CaptureFrame, clampFov, clampPitch, frameShapes, type SphereView } from './records';
import { type Capture, openStage, setMirrored, takeFour } from './stage';

/** The largest edge of a panorama, which is also the largest that the picture output draws. */
const maxImageEdge = 8192;
const maxCaptureEdge = 6144;
const degreesPerPixel = 0.08;

/**
 * Yaw and pitch are in degrees here, unlike in the strip scene. Yaw 0 looks along +Z, yaw 90 along
 * +X and pitch 90 along +Y.
 */
function directionOf({ yaw, pitch }: Pick<SphereView, 'yaw' | 'pitch'>): Vector3 {
  const [around, up] = [(yaw * Math.PI) / 180, (pitch * Math.PI) / 180];
  return new Vector3(Math.cos(up) * Math.sin(around), Math.sin(up), Math.cos(up) * Math.cos(around));
}

/**
 * With a 1600 x 900 buffer, an 8192 x 4096 texture and factor 4, 6400 is wanted but 6144 allowed,
 * so the scale is 3.84 and the result 6144 x 3456.
 */
export function captureSize(
  buffer: { width: number; height: number },
  texture: { width: number; height: number },
  factor: number,
) {
  // A side of 0 counts as unknown and falls back to the general limit.
  const most = (side: number) => Math.min(side || maxCaptureEdge, maxCaptureEdge);
  const wanted = Math.max(buffer.width * factor, 1920);
  // The capture keeps the view's own ratio, as another one would show more.
  const scale = Math.min(wanted, most(texture.width)) / buffer.width;
  // The height may lower the scale further but never raises it, so both edges stay within their
  // limits.
  const held = Math.min(scale, most(texture.height) / buffer.height);
  const [width, height] = [buffer.width, buffer.height].map(side => Math.max(1, Math.round(side * held)));
  return { width, height } as { width: number; height: number };
}

interface SphereOptions {
  source: string;
  view: SphereView;
  isMirrored: boolean;
  onViewChange(view: SphereView): void;
}

export interface SphereController {
  resetView(): void;
  setFov(fov: number): void;
  setView(yaw: number, pitch: number): void;
  setMirrored(isMirrored: boolean): void;
  getView(): SphereView;
  captureCurrentView(frame: CaptureFrame): Promise<string | undefined>;
  captureFourViews(): Promise<Capture[]>;
  dispose(): void;
}

/** Opens the scene of a 2:1 picture around the viewer. */
export async function openSphere(element: HTMLElement, options: SphereOptions): Promise<SphereController> {
  const stage = openStage(element, options.view.fov);
  const { renderer, scene, camera, canvas, draw } = stage;
  // The picture's colours aren't converted, neither on the screen nor in captures.
  renderer.outputColorSpace = LinearSRGBColorSpace;
  let bitmap: ImageBitmap;
  try {
    const maxEdge = Math.min(maxImageEdge, renderer.capabilities.maxTextureSize);
    bitmap = await rasterizeImage(options.source, { maxEdge, flipY: true });
  } catch (error) {
    // The stage has already put its canvas into the element, and a caller that gets an error has
    // no controller to dispose of it with.
    stage.dispose();
    throw error;
  }
  const size = { width: bitmap.width, height: bitmap.height };
  const texture = new Texture(bitmap);
  // WebGL ignores `flipY` when it uploads an ImageBitmap, so the flip is asked for while
  // rasterizing. Repeating lets the filter blend the left and right edges across the seam.
  Object.assign(texture, {
    flipY: false,
    minFilter: LinearMipmapLinearFilter,
    magFilter: LinearFilter,
    anisotropy: renderer.capabilities.getMaxAnisotropy(),
    wrapS: RepeatWrapping,
    needsUpdate: true,
  });
  // The sphere is mirrored, since it is seen from inside, and turned so that the seam lies at 0, as that of a strip.
  const geometry = new SphereGeometry(500, 80, 50).scale(-1, 1, 1).rotateY(-Math.PI / 2);
  const material = new MeshBasicMaterial({ map: texture, toneMapped: false });
  scene.add(new Mesh(geometry, material));

  const start = { ...options.view, pitch: clampPitch(options.view.pitch) };
  // `show` replaces this object instead of changing it, so `start` stays intact for `resetView`.
  let view = start;
  let isDisposed = false;
  const drag = new PointerDrag();

  function show(next: Partial<SphereView>) {
    view = { ...view, ...next };
    camera.fov = view.fov;
    camera.updateProjectionMatrix();
    camera.lookAt(directionOf(view));
    draw();
    options.onViewChange(view);
  }

  function press(event: PointerEvent) {
    if (event.button !== 0) return;
    let { clientX, clientY } = event;
    drag.start(
      { pointerId: event.pointerId, clientX, clientY, currentTarget: canvas },
      {
        onMove(move) {
          // Dragging right raises yaw, which turns the view left, so the picture follows the
          // pointer: 100 pixels make 8 degrees. Yaw isn't wrapped and may pass 360.
          show({
            yaw: view.yaw + degreesPerPixel * (move.clientX - clientX),
            pitch: clampPitch(view.pitch + degreesPerPixel * (move.clientY - clientY)),
          });
          ({ clientX, clientY } = move);
        },
      },
    );
  }
  canvas.addEventListener('pointerdown', press);
  setMirrored(texture, options.isMirrored);
  show({});

  /** Starts a capture of the present view. The user may turn the view, or leave, while the pictures are taken. */
  function startCapture(factor: number, frame: CaptureFrame) {
    const { yaw, pitch, fov } = view;
    const pixels = captureSize(stage.bufferSize(), size, factor);
    // Only `turn` varies between calls, so four views share one starting yaw, pitch, fov and size.
    return (turn = 0) =>
      stage.capture({
        ...pixels,
        fov,
        type: 'image/png',
        shape: frameShapes[frame],
        direction: directionOf({ yaw: yaw + turn, pitch }),
      });
  }

  return {
    // The fov stays as the user set it.
    resetView: () => show({ yaw: start.yaw, pitch: start.pitch }),
    setFov: fov => show({ fov: clampFov(fov) }),
    setView: (yaw, pitch) => show({ yaw, pitch: clampPitch(pitch) }),
    setMirrored(isMirrored) {
      setMirrored(texture, isMirrored);
      draw();
    },
    getView: () => view,
    captureCurrentView: async frame => (isDisposed ? undefined : (await startCapture(4, frame)()).url),
    async captureFourViews() {
      if (isDisposed) return [];
      const capture = startCapture(3, 'none');
      return takeFour('VE720 四视角', quarter => capture(quarter * 90));
    },
    dispose() {
      isDisposed = true;
      drag.cancel();
      geometry.dispose();
      material.dispose();
      texture.dispose();
      // Disposing a texture doesn't close its bitmap, so that is done separately.
      bitmap.close();
      stage.dispose();
    },
  };
}
