/*
 * Registers a capture function once mounted, and renders nothing itself. A request picks the live
 * camera or a copy set to a saved one, then takes its pictures for the region computed from the
 * frame's ratio and the free space. After that the pictures are encoded and stored side by side,
 * and each comes back with its URL, a label and the view it was taken from.
 */
import { useThree } from '@react-three/fiber';
import { useEffect, useEffectEvent } from 'react';
import { persistLibraryMedia } from '@/storage/assets/persistMedia';
import { encodeCanvas } from '@/storage/media/pixels/encodeCanvas';
import { viewOfCamera } from '../../document/cameraViews';
import { viewToWorld } from '../../scene/rootSpace';
import {
  provideViewportCapture,
  type ViewportCaptureRequest,
  type ViewportCaptureShot,
} from '../../store/bindings';
import { useDirectorStore } from '../../store/director';
import { computePictureRegion } from '../aspectFrame';
import { noDrawing } from '../noDrawing';
import { figureLabels } from '../objects/sceneLabels';
import { isPerspective } from '../view/isPerspective';
import { lookThrough } from '../view/lookThrough';
import type { FreeSpace } from '../view/pictureRegion';
import { lookedThrough, useShownView } from '../view/shownView';
import { ringAround } from './ring';
import { type Picture, takePictures } from './takePictures';

const rings = {
  current: undefined,
  four: { count: 4, label: '四方位' },
  twelve: { count: 12, label: '十二方位' },
} as const;

const storePicture = async ({ canvas }: Picture) =>
  persistLibraryMedia(await encodeCanvas(canvas, 'image/jpeg', 0.9), 'image');

/** Takes pictures on request: exactly the framed part, with the characters' names. */
export function ViewportCapture(space: FreeSpace) {
  // Reading the state through get at capture time gives the current camera and size without
  // rendering this component at every change.
  const get = useThree(state => state.get);
  const shownView = useShownView();

  // Registered only once, yet an effect event sees the latest space and shown view. A plain
  // closure would keep those of the first render.
  const capture = useEffectEvent(
    async ({ preset, source, cameraId }: ViewportCaptureRequest): Promise<ViewportCaptureShot[]> => {
      const { camera: shownCamera, ...state } = get();
      const desk = useDirectorStore.getState();
      if (!isPerspective(shownCamera) || state.gl.getContext().isContextLost()) throw new Error(noDrawing);
      const { scene, cameras } = desk.project;
      // A camera's own pictures show what it sees, whatever the user looks at.
      const taking = source === 'camera-panel' ? cameras.find(({ id }) => id === cameraId) : undefined;
      // The copy keeps the live view where it is while lookThrough moves the camera to the saved
      // one.
      const camera = taking ? shownCamera.clone() : shownCamera;
      if (taking) lookThrough(camera, taking, scene);
      const { target, fov } = taking ? viewToWorld(viewOfCamera(taking), scene) : shownView;
      const ring = rings[preset];
      const { width, height } = state.size;
      const { bottomReserve, insets } = space;
      // All pictures are taken before the first await, so the user can't move the view between two
      // of them.
      const pictures = takePictures(state, camera, {
        region: computePictureRegion(desk.viewportAspectRatio, width, height, bottomReserve, insets),
        labels: figureLabels(desk.project),
        ring: ring && { center: target, eyes: ringAround(target, camera.position.toArray(), ring.count) },
      });
      // Without a camera in the request, the picture is credited to the one being looked through,
      // if there is one.
      const meta = { mode: desk.viewMode, cameraId: cameraId ?? lookedThrough(desk)?.id, fov, target };
      const single = source === 'camera-panel' ? '当前机位' : '当前视角';
      // Keeps the pictures' order, so "four" gives 四方位 1, 四方位 2 and so on. If storing one picture
      // fails, the whole request fails.
      return Promise.all(
        pictures.map(async (picture, index) => ({
          label: ring ? `${ring.label} ${index + 1}` : single,
          dataUrl: await storePicture(picture),
          meta: { ...meta, position: picture.position },
        })),
      );
    },
  );
  useEffect(() => provideViewportCapture(request => capture(request)), []);
  return null;
}
