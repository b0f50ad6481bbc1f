import type { FabricObject } from 'fabric';
import { createStore, type StoreApi } from 'zustand';
import type { Point } from '@/canvas/model/records';
import type { BaseSource, EditorState } from '../records';
import { removeCropFrame } from '../scene/cropFrame';
import { type Fabric, openSceneCanvas, type SceneCanvas } from '../scene/sceneCanvas';
import { centreOfView, viewOf } from '../scene/view';

/** The part of an open editor that all its tools share. */
export interface EditorScene {
  fabric: Fabric;
  canvas: SceneCanvas;
  /** The state for the panels around the canvas. */
  state: StoreApi<EditorState>;
  readonly base: BaseSource;
  /** Ends once all shapes that were drawn are on the canvas: a mosaic takes a while. */
  drawn?: Promise<void>;
  /** Shows another picture with its objects. */
  show(base: BaseSource, objects: FabricObject[]): void;
  /** Fits the view to the stage; `centre` is the point of the picture that lies in its middle. */
  layOut(centre?: Point): void;
}

const initialState = (base: BaseSource): EditorState => ({
  tool: 'move',
  strokeColor: '#ef4444',
  fillColor: 'transparent',
  strokeWidth: 4,
  mosaicBlockSize: 10,
  selectedRatio: 0,
  sourceSize: { width: base.width, height: base.height },
  exportSize: null,
  zoomMode: 'fit',
  zoom: 1,
  step: 0,
  steps: 0,
  isEdited: false,
});

/** Opens a canvas that fills the stage. `sheet` is an element that lies under the picture. */
export function openScene(
  fabric: Fabric,
  { stage, sheet }: { stage: HTMLElement; sheet: HTMLElement },
  opened: BaseSource,
) {
  const canvas = openSceneCanvas(fabric, stage.appendChild(document.createElement('canvas')));
  const state = createStore<EditorState>(() => initialState(opened));
  let base = opened;

  function layOut(centre?: Point) {
    const size = { width: stage.clientWidth, height: stage.clientHeight };
    if (canvas.width !== size.width || canvas.height !== size.height) canvas.setDimensions(size);
    const { zoom, x, y } = viewOf(size, canvas.sheet, state.getState().zoomMode, centre);
    canvas.setViewportTransform([zoom, 0, 0, zoom, x, y]);
    Object.assign(sheet.style, {
      translate: `${x}px ${y}px`,
      width: `${Math.floor(canvas.sheet.width * zoom)}px`,
      height: `${Math.floor(canvas.sheet.height * zoom)}px`,
    });
    if (state.getState().zoom !== zoom) state.setState({ zoom });
  }

  const resizing = new ResizeObserver(() => layOut(centreOfView(canvas)));
  resizing.observe(stage);

  return {
    fabric,
    canvas,
    state,
    get base() {
      return base;
    },
    drawn: undefined as EditorScene['drawn'],
    layOut,
    show(next: BaseSource, objects: FabricObject[]) {
      base = next;
      const { width, height } = next.picture;
      const isOfNewSize = canvas.sheet.width !== width || canvas.sheet.height !== height;
      canvas.sheet = { width, height };
      canvas.discardActiveObject();
      removeCropFrame(canvas);
      canvas.remove(...canvas.getObjects());
      canvas.add(...objects);
      state.setState({ sourceSize: { width: next.width, height: next.height }, exportSize: null });
      if (isOfNewSize) layOut();
    },
    /** The pixel of the source under a point of the window; nothing if that is beside the picture. */
    pointerAt({ clientX, clientY }: { clientX: number; clientY: number }): Point | undefined {
      const { left, top } = stage.getBoundingClientRect();
      const [zoom, , , , startX, startY] = canvas.viewportTransform;
      const perPixel = base.width / canvas.sheet.width / zoom;
      const x = Math.floor((clientX - left - startX) * perPixel);
      const y = Math.floor((clientY - top - startY) * perPixel);
      return x < 0 || y < 0 || x >= base.width || y >= base.height ? undefined : { x, y };
    },
    async close() {
      resizing.disconnect();
      await canvas.dispose();
      stage.replaceChildren();
    },
  };
}
