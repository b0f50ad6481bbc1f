/*
 * Shows a wide picture on the inside of an open cylinder, with mannequins that can be dragged in
 * front of it. Opening rasterizes the picture, derives the cylinder's height, the fov and the
 * pitch limit from its ratio, then builds the mesh. Yaw and pitch are in radians and change
 * through `turn`, which also reports the yaw. A press either drags a mannequin or turns the view,
 * depending on what the ray from the pointer hits.
 */
import {
  Color,
  CylinderGeometry,
  Mesh,
  MeshBasicMaterial,
  Raycaster,
  RepeatWrapping,
  Vector2,
  Vector3,
} from 'three';
import { clamp } from '@/common/numbers';
import { PointerDrag } from '@/kit/pointerDrag';
import { pointIn } from '@/kit/pointerPlace';
import { rasterizeImage } from '@/storage/media/output/renderImagePlan';
import { uploadBitmapToSrgbTarget } from '../../three/renderTargets';
import { createMannequins } from './mannequins';
import {
  type CaptureFrame,
  footY,
  frameShapes,
  type LongStripActor,
  mannequinSpace,
  moveActor,
} from './records';
import { type Capture, openStage, setMirrored, takeFour } from './stage';

const widestFov = 52;
const radiansPerPixel = 0.0032;
const maxPixels = 33_554_432;
const radius = 500;
const degree = Math.PI / 180;

/** How a wide picture stands around the viewer, in its own shape. */
export function stripShape({ width, height }: { width: number; height: number }) {
  // The picture's width spans the circumference, so the same scale for its height keeps squares
  // square. A 4:1 picture gives 785 units.
  const around = (2 * Math.PI * radius * height) / width;
  /** The angle at which the whole height is seen, without a small margin. */
  const whole = 2 * Math.atan(around / 1.04 / 2 / radius);
  // At 4:1 the whole height takes about 74 degrees, so the fov is held at 52 and 11 degrees of
  // pitch remain each way. At 8:1 it takes about 41 degrees, which becomes the fov, and no pitch
  // remains.
  const fov = Math.min(widestFov, whole / degree);
  // `fov` is in degrees but `highestPitch` in radians. Half the surplus on each side keeps the
  // view's upper and lower edges, at its centre, within the picture.
  return { height: around, fov, highestPitch: Math.max(0, whole - fov * degree) / 2 };
}

const directionOf = (yaw: number, pitch: number) =>
  new Vector3(Math.sin(yaw) * Math.cos(pitch), Math.sin(pitch), Math.cos(yaw) * Math.cos(pitch));

interface StripOptions {
  source: string;
  yaw: number;
  isMirrored: boolean;
  /** Whether mannequins can be moved. */
  canEdit: boolean;
  /**
   * Called at each turn, once while the scene opens, and again when a drag ends.
   */
  onYawChange(yaw: number, fov: number): void;
  onSelectActor(id: string | undefined): void;
  onUpdateActor(id: string, place: Pick<LongStripActor, 'yawRatio' | 'baseY'>): void;
}

export interface StripController {
  resetView(): void;
  getYaw(): number;
  /** The height at which a new mannequin stands in the view. */
  getFootY(): number;
  setYaw(yaw: number): void;
  setMirrored(isMirrored: boolean): void;
  setActors(actors: readonly LongStripActor[], selectedId: string | undefined): void;
  captureCurrentView(frame: CaptureFrame): Promise<string | undefined>;
  captureFourViews(): Promise<Capture[]>;
  dispose(): void;
}

/** Opens the scene of a wide picture around the viewer, without a top or a bottom. */
export async function openStrip(element: HTMLElement, options: StripOptions): Promise<StripController> {
  const stage = openStage(element, widestFov);
  const { renderer, scene, camera, canvas, draw } = stage;
  scene.background = new Color(0x000000);
  let target: ReturnType<typeof uploadBitmapToSrgbTarget>;
  let shape: ReturnType<typeof stripShape>;
  try {
    const maxEdge = renderer.capabilities.maxTextureSize;
    const bitmap = await rasterizeImage(options.source, { maxEdge, maxPixels, flipY: true });
    shape = stripShape(bitmap);
    const anisotropy = renderer.capabilities.getMaxAnisotropy();
    target = uploadBitmapToSrgbTarget(renderer, bitmap, { mipmaps: true, wrapS: RepeatWrapping, anisotropy });
  } catch (error) {
    stage.dispose();
    throw error;
  }
  const { height, fov, highestPitch } = shape;
  camera.fov = fov;
  camera.updateProjectionMatrix();
  // The cylinder is mirrored, since it is seen from inside.
  const geometry = new CylinderGeometry(radius, radius, height, 192, 1, true).scale(-1, 1, 1);
  const material = new MeshBasicMaterial({ map: target.texture, toneMapped: false });
  scene.add(new Mesh(geometry, material));
  const mannequins = createMannequins(scene, height / mannequinSpace);

  let { yaw } = options;
  let pitch = 0;
  let actors: readonly LongStripActor[] = [];
  let isDisposed = false;
  const drag = new PointerDrag();

  // Leaving out `up` keeps the present pitch. The yaw isn't wrapped, whereas the pitch is held to
  // what the picture covers.
  function turn(next: number, up = pitch) {
    yaw = next;
    pitch = clamp(up, -highestPitch, highestPitch);
    camera.lookAt(directionOf(yaw, pitch));
    draw();
    options.onYawChange(yaw, fov);
  }

  function actorAt(event: PointerEvent): LongStripActor | undefined {
    const { x, y } = pointIn(canvas, event);
    // Maps fractions of the canvas, with y downwards, to the -1 to 1 range of the raycaster, with
    // y upwards: the top left corner (0, 0) becomes (-1, 1).
    const point = new Vector2(x * 2 - 1, 1 - y * 2);
    // `lookAt` changes only the camera's rotation, and the ray is built from its world matrix.
    // Without this, a press before the next frame would be tested against the old view.
    camera.updateMatrixWorld();
    const ray = new Raycaster();
    ray.setFromCamera(point, camera);
    // Hits come sorted by distance, so the first is the nearest mannequin.
    const [hit] = ray.intersectObjects([...mannequins.sprites], false);
    const id = hit && mannequins.idOf(hit.object);
    return actors.find(actor => actor.id === id);
  }

  function press(event: PointerEvent) {
    if (event.button !== 0) return;
    const actor = options.canEdit ? actorAt(event) : undefined;
    let { clientX, clientY } = event;
    // Still the same object as `actor` until the first move replaces it, which is how `onEnd`
    // tells a drag from a mere click.
    let moved = actor;
    if (actor) options.onSelectActor(actor.id);
    drag.start(
      { pointerId: event.pointerId, clientX, clientY, currentTarget: canvas },
      {
        onMove(move) {
          const by = { x: move.clientX - clientX, y: move.clientY - clientY };
          ({ clientX, clientY } = move);
          // Without a mannequin under the press, including whenever `canEdit` is false, the drag
          // turns the view.
          if (!moved) return turn(yaw + radiansPerPixel * by.x, pitch + radiansPerPixel * by.y);
          // Converts the vertical step to mannequin units: if the cylinder is twice as high as
          // `mannequinSpace`, 10 pixels become 5. The horizontal step stays in pixels, and
          // `moveActor` gets the canvas width with it.
          const inSpace = { x: by.x, y: (by.y * mannequinSpace) / height };
          moved = { ...moved, ...moveActor(moved, inSpace, canvas.clientWidth) };
          mannequins.move(moved);
          draw();
        },
        onEnd() {
          // During the drag only the sprite moves. The owner of the actors hears of the new place
          // once, at the end.
          if (actor && moved && moved !== actor) {
            const { yawRatio, baseY } = moved;
            options.onUpdateActor(actor.id, { yawRatio, baseY });
          }
          options.onYawChange(yaw, fov);
        },
      },
    );
  }
  canvas.addEventListener('pointerdown', press);
  setMirrored(target.texture, options.isMirrored);
  turn(yaw);

  /** Starts a capture of the present view. The user may turn the view, or leave, while the pictures are taken. */
  function startCapture(frame: CaptureFrame) {
    const [start, up] = [yaw, pitch];
    const buffer = stage.bufferSize();
    const width = Math.min(3840, Math.max(1920, buffer.width));
    // A 1000 x 500 buffer gives 1920 x 960. The floor of 0.1 on the ratio bounds the height at ten
    // times the width when the element is very narrow.
    const height = Math.max(1, Math.round(width / Math.max(buffer.width / buffer.height, 0.1)));
    return async (turn = 0) => {
      mannequins.setHalo(false);
      try {
        // The `await` matters: without it `finally` would set the halo again before the view is
        // drawn. `capture` resolves after drawing, so the halo doesn't wait for the encoding.
        return await stage.capture({
          width,
          height,
          fov,
          srgb: true,
          type: 'image/jpeg',
          quality: 0.94,
          shape: frameShapes[frame],
          direction: directionOf(start + turn, up),
        });
      } finally {
        mannequins.setHalo(true);
      }
    };
  }

  return {
    // The seam lies at yaw 0, so π faces the middle of the picture.
    resetView: () => turn(Math.PI, 0),
    getYaw: () => yaw,
    // `radius * tan(pitch)` is where the view's centre meets the cylinder. The foot is put 150
    // scene units below that, then converted to mannequin units.
    getFootY: () => footY(((radius * Math.tan(pitch) - 150) * mannequinSpace) / height),
    setYaw: next => turn(next),
    setMirrored(isMirrored) {
      setMirrored(target.texture, isMirrored);
      draw();
    },
    setActors(next, selectedId) {
      // Kept for `actorAt`, which looks up the id of a hit sprite in this list.
      actors = next;
      mannequins.show(next, selectedId);
      draw();
    },
    captureCurrentView: async frame => (isDisposed ? undefined : (await startCapture(frame)()).url),
    async captureFourViews() {
      if (isDisposed) return [];
      const capture = startCapture('none');
      return takeFour('长图四切', quarter => capture((quarter * Math.PI) / 2));
    },
    dispose() {
      isDisposed = true;
      drag.cancel();
      mannequins.dispose();
      geometry.dispose();
      material.dispose();
      target.dispose();
      stage.dispose();
    },
  };
}
