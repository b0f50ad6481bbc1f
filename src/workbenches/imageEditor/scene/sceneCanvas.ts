import type { Canvas, FabricImage, FabricObject } from 'fabric';
import type { PixelSize } from '@/storage/media/naturalSize';
import type { PixelRect } from '@/storage/media/output/imagePlan';
import type { loadFabric } from '../../fabric/loadFabric';

export type Fabric = Awaited<ReturnType<typeof loadFabric>>;

/** The editor's own fields on the canvas' objects. */
interface EditorMarks {
  /** Marks a helper that is no part of the picture: the crop frame, and the frame of a mosaic that is being drawn. */
  excludeFromHistory?: boolean;
  isImageEditorMannequin?: boolean;
  mannequinColor?: string;
  mannequinName?: string;
  isImageEditorBase?: boolean;
  isImageEditorMosaic?: boolean;
  mosaicBlockSize?: number;
}

export const EDITOR_CUSTOM_PROPS: (keyof EditorMarks)[] = [
  'excludeFromHistory',
  'isImageEditorMannequin',
  'mannequinColor',
  'mannequinName',
  'isImageEditorBase',
  'isImageEditorMosaic',
  'mosaicBlockSize',
];

export const marksOf = (object: FabricObject): EditorMarks => object as EditorMarks;
export const isAuxiliary = (object: FabricObject) => Boolean(marksOf(object).excludeFromHistory);
export const isBase = (object: FabricObject) => Boolean(marksOf(object).isImageEditorBase);
/** Whether an object is the edited picture or a mosaic, which can't be moved. */
export const isPicture = (object: FabricObject) => object.isType('Image');

export interface SceneCanvas extends Canvas {
  /** The picture's size on the screen. Marks are cut off at its edges. */
  sheet: PixelSize;
  /** The crop frame. Everything outside it will be cut off. */
  cropFrame?: FabricObject;
  /** Describes an object as plain data, with its place on the sheet also while it is selected with others. */
  describe(object: FabricObject): Record<string, unknown>;
}

/** The box inside a frame's line. A frame is placed by its centre. */
export function boxOfFrame({ left, top, width, height, scaleX, scaleY }: FabricObject): PixelRect {
  const [w, h] = [width * scaleX, height * scaleY];
  return { x: left - w / 2, y: top - h / 2, w, h };
}

const cutOffShade = 'rgba(0, 0, 0, 0.6)';

/** The look of the handles, which don't hide their object. */
const handles = {
  cornerStyle: 'circle',
  cornerSize: 10,
  transparentCorners: false,
  padding: 6,
  cornerColor: '#ffffff',
  cornerStrokeColor: '#3b82f6',
  borderColor: '#3b82f6',
} as const;

/** Opens the canvas. It fills the stage, so that handles are visible beside the picture too. */
export function openSceneCanvas({ Canvas }: Fabric, element: HTMLCanvasElement): SceneCanvas {
  class EditorCanvas extends Canvas implements SceneCanvas {
    sheet = { width: 1, height: 1 };
    cropFrame?: FabricObject;

    override _renderObjects(context: CanvasRenderingContext2D, objects: FabricObject[]) {
      const { width, height } = this.sheet;
      context.save();
      context.beginPath();
      context.rect(0, 0, width, height);
      context.clip();
      super._renderObjects(context, objects);
      const frame = this.cropFrame;
      if (frame && objects.includes(frame)) {
        context.beginPath();
        context.rect(0, 0, width, height);
        const { x, y, w, h } = boxOfFrame(frame);
        context.rect(x, y, w, h);
        context.fillStyle = cutOffShade;
        context.fill('evenodd');
      }
      context.restore();
    }

    describe(object: FabricObject) {
      return this._toObject(object, 'toObject', EDITOR_CUSTOM_PROPS);
    }
  }
  const canvas = new EditorCanvas(element, {
    preserveObjectStacking: true,
    selection: false,
    uniScaleKey: 'shiftKey',
    stopContextMenu: true,
  });
  canvas.on('object:added', ({ target }) => {
    // Marks aren't cached: the cache of a large one is a whole picture, which takes longer to show than the mark takes
    // to draw.
    if (!isAuxiliary(target)) target.set({ ...handles, objectCaching: false });
    // A text has no handles at its sides, which would distort the letters.
    if (target.isType('IText')) target.setControlsVisibility({ mt: false, mb: false, ml: false, mr: false });
  });
  return canvas;
}

const pictureKeys = new WeakMap<object, string>();
let lastKey = 0;

/** A key for a picture's pixels in stored and compared states: encoding them each time would take long. */
function keyOfPicture(element: object): string {
  const key = pictureKeys.get(element) ?? `s${++lastKey}`;
  pictureKeys.set(element, key);
  return key;
}

/** Creates a picture object from a canvas element. */
export function newPicture(
  { FabricImage }: Fabric,
  element: HTMLCanvasElement,
  options: Record<string, unknown>,
): FabricImage {
  class ScenePicture extends FabricImage {
    override getSrc() {
      return keyOfPicture(this.getElement());
    }
  }
  // A mosaic has one pixel for each of its blocks.
  const imageSmoothing = !options.isImageEditorMosaic;
  return new ScenePicture(element, { objectCaching: false, strokeWidth: 0, ...options, imageSmoothing });
}
