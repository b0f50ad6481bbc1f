import type { Canvas, FabricImage, FabricObject } from 'fabric';
import { createStore, type StoreApi } from 'zustand';
import { isEqual } from '@/canvas/model/plainValues';
import { loadFabric } from '../../fabric/loadFabric';
import { DEFAULT_STYLE, type MarkStyle, type Rect, type RetouchTool } from '../records';
import {
  boxOf,
  draftNodeIdOf,
  type Fabric,
  isBase,
  isFrameBox,
  isImageObject,
  isMarkupObject,
  lockImageControls,
  restrictMarqueeImages,
} from './objects';
import type { PicturePool } from './pictures';

/** The selected picture, if nothing else is selected. */
interface SelectedImage {
  rect: Rect;
  isBase: boolean;
  draftNodeId?: string;
}

/** The state of the canvas for the panel's controls. */
export interface SceneState {
  tool: RetouchTool;
  style: MarkStyle;
  zoomPct: number;
  /** Whether the style bar is open, which covers a strip of the canvas. */
  isStyleBarOpen: boolean;
  selectedImage?: SelectedImage;
  hasMarkup: boolean;
  baseRect?: Rect;
  /** The purpose of the frame that the user is placing. */
  framing?: 'crop' | 'snapshot';
  canUndo: boolean;
  canRedo: boolean;
  /** Results that the user has deleted from the canvas. The history still lists them. */
  dismissedDraftIds: string[];
  /** Failed runs that the user has removed. */
  removedDraftIds: string[];
  /** The places to which the user has moved results, by node. */
  draftPlaces: Record<string, Rect>;
}

/** The part of the panel's canvas that all its tools share. */
export interface SceneCore {
  fabric: Fabric;
  canvas: Canvas;
  /** The element that the canvas fills. */
  stage: HTMLElement;
  pool: PicturePool;
  isBoard: boolean;
  state: StoreApi<SceneState>;
  base(): FabricImage | undefined;
  /** Records the canvas as a step to go back to, or as the latest step's end. */
  record(isSameStep?: boolean): void;
}

const newSceneState = (): SceneState => ({
  tool: 'select',
  style: DEFAULT_STYLE,
  zoomPct: 100,
  isStyleBarOpen: true,
  hasMarkup: false,
  canUndo: false,
  canRedo: false,
  dismissedDraftIds: [],
  removedDraftIds: [],
  draftPlaces: {},
});

function describeSelection(canvas: Canvas): SelectedImage | undefined {
  const [object, ...more] = canvas.getActiveObjects();
  if (!isImageObject(object) || more.length > 0) return undefined;
  return { rect: boxOf(object), isBase: isBase(object), draftNodeId: draftNodeIdOf(object) };
}

/** The part of the stage that nothing covers. */
export function openStage({ canvas, state }: Pick<SceneCore, 'canvas' | 'state'>): Rect {
  const left = state.getState().isStyleBarOpen ? 212 : 56;
  return { left, top: 0, width: Math.max(1, canvas.width - left), height: canvas.height };
}

const handles = {
  transparentCorners: false,
  cornerStyle: 'circle',
  cornerSize: 12,
  cornerColor: '#ffffff',
  cornerStrokeColor: '#007aff',
  borderColor: '#007aff',
  borderScaleFactor: 2,
} as const;

/** Creates an empty canvas in `stage`, and a state that follows its selection. */
export async function openCore(
  { stage, pool, isBoard }: Pick<SceneCore, 'stage' | 'pool' | 'isBoard'>,
  kept: Partial<SceneState>,
) {
  const fabric = await loadFabric();
  const canvas = new fabric.Canvas(stage.appendChild(document.createElement('canvas')), {
    width: stage.clientWidth,
    height: stage.clientHeight,
    preserveObjectStacking: true,
    selectionColor: 'rgba(0, 122, 255, 0.08)',
    selectionBorderColor: '#007aff',
  });
  restrictMarqueeImages(canvas);
  const state = createStore<SceneState>(() => ({ ...newSceneState(), ...kept }));
  const base = () => canvas.getObjects().find(isBase) as FabricImage | undefined;

  canvas.on('object:added', ({ target }) => {
    target.set(handles);
    if (!isImageObject(target)) return;
    lockImageControls(target);
    target.set({ lockMovementX: isBoard, lockMovementY: isBoard });
  });
  canvas.on('after:render', () => {
    const photo = base();
    const seen = {
      selectedImage: describeSelection(canvas),
      hasMarkup: canvas.getObjects().some(isMarkupObject),
      baseRect: photo && boxOf(photo),
    };
    const { selectedImage, hasMarkup, baseRect } = state.getState();
    if (!isEqual(seen, { selectedImage, hasMarkup, baseRect })) state.setState(seen);
  });
  return { fabric, canvas, stage, pool, isBoard, state, base };
}

export const addImage = (
  { fabric, canvas }: Pick<SceneCore, 'fabric' | 'canvas'>,
  element: HTMLImageElement,
  place: Rect,
  marks: object = {},
): FabricImage => {
  const image = new fabric.FabricImage(element, {
    left: place.left,
    top: place.top,
    strokeWidth: 0,
    objectCaching: false,
    scaleX: place.width / element.naturalWidth,
    scaleY: place.height / element.naturalHeight,
    ...marks,
  });
  canvas.add(image);
  return image;
};

/** All objects except frames, which only help to choose a part. */
export const contentOf = (canvas: Canvas): FabricObject[] =>
  canvas.getObjects().filter(object => !isFrameBox(object));
