import type { Canvas, FabricImage, FabricObject } from 'fabric';
import type { PixelSize } from '@/storage/media/naturalSize';
import type { PixelRect } from '@/storage/media/output/imagePlan';
import type { loadFabric } from '../../fabric/loadFabric';

export type Fabric = Awaited<ReturnType<typeof loadFabric>>;

/** What the editor notes on its objects. */
interface EditorMarks {
  /** Helps with editing and is no content: the crop frame, and the frame of a mosaic that is being drawn. */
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
/** The base and the mosaics: they stay where they are. */
export const isPicture = (object: FabricObject) => object.isType('Image');

export interface SceneCanvas extends Canvas {
  /** The picture's size as shown. What reaches beyond it isn't drawn. */
  sheet: PixelSize;
  /** What lies outside it will be cut off. */
  cropFrame?: FabricObject;
  /** An object as plain data, where it stands on the sheet also while it is selected with others. */
  describe(object: FabricObject): Record<string, unknown>;
}

/** Without its line. It is placed by its centre. */
export function boxOfFrame({ left, top, width, height, scaleX, scaleY }: FabricObject): PixelRect {
  const [w, h] = [width * scaleX, height * scaleY];
  return { x: left - w / 2, y: top - h / 2, w, h };
}

const cutOffShade = 'rgba(0, 0, 0, 0.6)';

/** They leave what they belong to in sight. */
const handles = {
  cornerStyle: 'circle',
  cornerSize: 10,
  transparentCorners: false,
  padding: 6,
  cornerColor: '#ffffff',
  cornerStrokeColor: '#3b82f6',
  borderColor: '#3b82f6',
} as const;

/** The canvas fills the stage, so that handles show beside the picture too. */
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
    // A large mark's cache is a picture of its own, and slower to show than the mark is to draw.
    if (!isAuxiliary(target)) target.set({ ...handles, objectCaching: false });
    // Pulled at one side, letters would be distorted.
    if (target.isType('IText')) target.setControlsVisibility({ mt: false, mb: false, ml: false, mr: false });
  });
  return canvas;
}

const pictureKeys = new WeakMap<object, string>();
let lastKey = 0;

/** Stands for an element in what is compared and kept: its pixels would take long to encode each time. */
function keyOfPicture(element: object): string {
  const key = pictureKeys.get(element) ?? `s${++lastKey}`;
  pictureKeys.set(element, key);
  return key;
}

/** A picture object over a canvas. */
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
