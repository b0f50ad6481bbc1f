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
import { PointerDrag } from '@/kit/pointerDrag';
import { pointIn } from '@/kit/pointerPlace';
import { rasterizeImage } from '@/storage/media/output/renderImagePlan';
import { uploadBitmapToSrgbTarget } from '../../three/renderTargets';
import { createMannequins } from './mannequins';
import { type CaptureFrame, frameShapes, type LongStripActor, moveActor } from './records';
import { type Capture, openStage, setMirrored, takeFour } from './stage';

const fov = 52;
const radiansPerPixel = 0.0032;
const maxPixels = 33_554_432;

const directionOf = (yaw: number) => new Vector3(Math.sin(yaw), 0, Math.cos(yaw));

interface StripOptions {
  source: string;
  yaw: number;
  isMirrored: boolean;
  /** Whether mannequins can be moved. */
  canEdit: boolean;
  onYawChange(yaw: number): void;
  onSelectActor(id: string | undefined): void;
  onUpdateActor(id: string, place: Pick<LongStripActor, 'yawRatio' | 'baseY'>): void;
}

export interface StripController {
  resetView(): void;
  getYaw(): number;
  setYaw(yaw: number): void;
  setMirrored(isMirrored: boolean): void;
  setActors(actors: readonly LongStripActor[], selectedId: string | undefined): void;
  captureCurrentView(frame: CaptureFrame): Promise<string | undefined>;
  captureFourViews(): Promise<Capture[]>;
  dispose(): void;
}

/** Opens the scene of a wide picture around the viewer, without a top or a bottom. */
export async function openStrip(element: HTMLElement, options: StripOptions): Promise<StripController> {
  const stage = openStage(element, fov);
  const { renderer, scene, camera, canvas, draw } = stage;
  scene.background = new Color(0x000000);
  let target: ReturnType<typeof uploadBitmapToSrgbTarget>;
  try {
    const maxEdge = renderer.capabilities.maxTextureSize;
    const bitmap = await rasterizeImage(options.source, { maxEdge, maxPixels, flipY: true });
    const anisotropy = renderer.capabilities.getMaxAnisotropy();
    target = uploadBitmapToSrgbTarget(renderer, bitmap, { mipmaps: true, wrapS: RepeatWrapping, anisotropy });
  } catch (error) {
    stage.dispose();
    throw error;
  }
  const height = 1000 * Math.tan((fov / 2 / 180) * Math.PI) * 1.04;
  // The cylinder is mirrored, since it is seen from inside.
  const geometry = new CylinderGeometry(500, 500, height, 192, 1, true).scale(-1, 1, 1);
  const material = new MeshBasicMaterial({ map: target.texture, toneMapped: false });
  scene.add(new Mesh(geometry, material));
  const mannequins = createMannequins(scene);

  let { yaw } = options;
  let actors: readonly LongStripActor[] = [];
  let isDisposed = false;
  const drag = new PointerDrag();

  function turn(next: number) {
    yaw = next;
    camera.lookAt(directionOf(yaw));
    draw();
    options.onYawChange(yaw);
  }

  function actorAt(event: PointerEvent): LongStripActor | undefined {
    const { x, y } = pointIn(canvas, event);
    const point = new Vector2(x * 2 - 1, 1 - y * 2);
    camera.updateMatrixWorld();
    const ray = new Raycaster();
    ray.setFromCamera(point, camera);
    const [hit] = ray.intersectObjects([...mannequins.sprites], false);
    const id = hit && mannequins.idOf(hit.object);
    return actors.find(actor => actor.id === id);
  }

  function press(event: PointerEvent) {
    if (event.button !== 0) return;
    const actor = options.canEdit ? actorAt(event) : undefined;
    let { clientX, clientY } = event;
    let moved = actor;
    if (actor) options.onSelectActor(actor.id);
    drag.start(
      { pointerId: event.pointerId, clientX, clientY, currentTarget: canvas },
      {
        onMove(move) {
          const by = { x: move.clientX - clientX, y: move.clientY - clientY };
          ({ clientX, clientY } = move);
          if (!moved) return turn(yaw + radiansPerPixel * by.x);
          moved = { ...moved, ...moveActor(moved, by, canvas.clientWidth) };
          mannequins.move(moved);
          draw();
        },
        onEnd() {
          if (actor && moved && moved !== actor) {
            const { yawRatio, baseY } = moved;
            options.onUpdateActor(actor.id, { yawRatio, baseY });
          }
          options.onYawChange(yaw);
        },
      },
    );
  }
  canvas.addEventListener('pointerdown', press);
  setMirrored(target.texture, options.isMirrored);
  turn(yaw);

  /** Starts a capture of the present view. The user may turn the view, or leave, while the pictures are taken. */
  function startCapture(frame: CaptureFrame) {
    const start = yaw;
    const buffer = stage.bufferSize();
    const width = Math.min(3840, Math.max(1920, buffer.width));
    const height = Math.max(1, Math.round(width / Math.max(buffer.width / buffer.height, 0.1)));
    return async (turn = 0) => {
      mannequins.setHalo(false);
      try {
        return await stage.capture({
          width,
          height,
          fov,
          srgb: true,
          type: 'image/jpeg',
          quality: 0.94,
          shape: frameShapes[frame],
          direction: directionOf(start + turn),
        });
      } finally {
        mannequins.setHalo(true);
      }
    };
  }

  return {
    resetView: () => turn(Math.PI),
    getYaw: () => yaw,
    setYaw: turn,
    setMirrored(isMirrored) {
      setMirrored(target.texture, isMirrored);
      draw();
    },
    setActors(next, selectedId) {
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
