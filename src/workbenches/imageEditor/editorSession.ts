import type { FabricObject, TPointerEventInfo } from 'fabric';
import { createStore, type StoreApi } from 'zustand';
import type { Point } from '@/canvas/model/records';
import { createLog } from '@/common/log';
import { toast } from '@/kit/dialogs/toast';
import type { PixelSize } from '@/storage/media/naturalSize';
import { loadFabric } from '../fabric/loadFabric';
import type { BaseSource, EditorState, EditorStyle, EditorTool, SelectedObject } from './records';
import { cropRegion, initCrop, removeCropFrame, shapeCropFrame } from './scene/cropFrame';
import { describeDraft, restoreDraft } from './scene/draft';
import { isDrawingTool, startShape } from './scene/drawing';
import { createEditorHistory } from './scene/history';
import { createMosaic } from './scene/mosaic';
import { cropScene, exportImage, type Orientation, orientScene, readBaseSource } from './scene/output';
import {
  EDITOR_CUSTOM_PROPS,
  isAuxiliary,
  isPicture,
  marksOf,
  newPicture,
  openSceneCanvas,
} from './scene/sceneCanvas';
import { createMannequin, paintMannequin } from './scene/shapes';
import { type EditorSnapshot, isSameState, reviveObjects, serializeState } from './scene/snapshots';
import { kindOf, paint, styleOf } from './scene/styles';
import { centreOfView, viewOf } from './scene/view';

const log = createLog('ImageEditor');

const draftAfterMs = 2000;

interface SessionOptions {
  /** The canvas fills it; `sheet` lies under the picture. */
  stage: HTMLElement;
  sheet: HTMLElement;
  picture: Blob;
  draft?: string;
  /** Hears of what was drawn, some time after each change and at the end. Without it nothing is kept. */
  onDraftChange?(draft: string | null): void;
}

export type EditorSession = Awaited<ReturnType<typeof openEditorSession>>;

/** A picture that is open for editing: its scene, what the tools do in it, and the way back. */
export async function openEditorSession(options: SessionOptions) {
  const { stage, sheet, onDraftChange } = options;
  const [fabric, original] = await Promise.all([loadFabric(), readBaseSource(options.picture)]);
  const canvas = openSceneCanvas(fabric, stage.appendChild(document.createElement('canvas')));
  const history = createEditorHistory();
  let base: BaseSource = original;
  let opened: EditorSnapshot | undefined;
  let drawing: ReturnType<typeof startShape> | undefined;
  let clipboard: FabricObject | undefined;
  let draftTimer: ReturnType<typeof setTimeout> | undefined;
  let reported = options.draft ?? null;

  const state: StoreApi<EditorState> = createStore<EditorState>(() => ({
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
  }));
  const { getState, setState } = state;

  // --- What is selected ---

  const selectedObject = () => {
    const [object, ...more] = canvas.getActiveObjects();
    return object && more.length === 0 && !isAuxiliary(object) ? object : undefined;
  };

  function describeSelection(object: FabricObject): SelectedObject {
    const perPixel = base.width / canvas.sheet.width;
    const corner = object.getPointByOrigin('left', 'top');
    const inSource = (length: number) => Math.round(length * perPixel);
    return {
      kind: kindOf(object),
      angle: Math.round(object.angle),
      x: inSource(corner.x),
      y: inSource(corner.y),
      width: inSource(object.getScaledWidth()),
      height: inSource(object.getScaledHeight()),
      mannequinColor: marksOf(object).mannequinColor,
    };
  }

  function showSelection() {
    const object = selectedObject();
    setState({ selected: object && describeSelection(object) });
  }

  function syncSelectionStyles() {
    const object = selectedObject();
    if (object) setState(styleOf(object));
    showSelection();
  }

  // --- The way back ---

  function captureDraft() {
    clearTimeout(draftTimer);
    draftTimer = undefined;
    if (!onDraftChange) return;
    // The drawing belongs to the picture that its node shows.
    const draft = base === original ? describeDraft(canvas, base) : null;
    if (draft === reported) return;
    reported = draft;
    onDraftChange(draft);
  }

  function showHistory() {
    const { step, steps, current } = history;
    const isEdited = Boolean(opened && current && !isSameState(opened, current));
    setState({ step, steps, isEdited });
    clearTimeout(draftTimer);
    draftTimer = setTimeout(captureDraft, draftAfterMs);
  }

  function saveHistory() {
    showSelection();
    canvas.requestRenderAll();
    if (history.record(serializeState(canvas, base))) showHistory();
  }

  // --- The base picture and the view of it ---

  function layOut(centre?: Point) {
    const size = { width: stage.clientWidth, height: stage.clientHeight };
    if (canvas.width !== size.width || canvas.height !== size.height) canvas.setDimensions(size);
    const { zoom, x, y } = viewOf(size, canvas.sheet, getState().zoomMode, centre);
    canvas.setViewportTransform([zoom, 0, 0, zoom, x, y]);
    Object.assign(sheet.style, {
      translate: `${x}px ${y}px`,
      width: `${Math.floor(canvas.sheet.width * zoom)}px`,
      height: `${Math.floor(canvas.sheet.height * zoom)}px`,
    });
    if (getState().zoom !== zoom) setState({ zoom });
  }

  function showBase(next: BaseSource) {
    base = next;
    const { width, height } = next.picture;
    const isNewSize = canvas.sheet.width !== width || canvas.sheet.height !== height;
    canvas.sheet = { width, height };
    setState({ sourceSize: { width: next.width, height: next.height }, exportSize: null });
    if (isNewSize) layOut();
  }

  function replaceObjects(objects: FabricObject[]) {
    canvas.discardActiveObject();
    canvas.remove(...canvas.getObjects());
    canvas.add(...objects);
    applyToolMode();
    showSelection();
  }

  function startWith(next: BaseSource) {
    showBase(next);
    replaceObjects([newPicture(fabric, next.picture, { left: 0, top: 0, isImageEditorBase: true })]);
    saveHistory();
  }

  async function applySnapshot(snapshot: EditorSnapshot) {
    const objects = await reviveObjects(fabric, snapshot);
    // Another step may have followed at once.
    if (history.current !== snapshot) return;
    const isCropping = getState().tool === 'crop';
    removeCropFrame(canvas);
    showBase(snapshot.base);
    replaceObjects(objects);
    if (isCropping) selectRatio(getState().selectedRatio);
  }

  async function whileBusy<Result>(busy: string, failure: string, work: () => Promise<Result>) {
    if (getState().busy) return undefined;
    setState({ busy });
    try {
      return await work();
    } catch (error) {
      log.error(failure, error);
      toast.error(failure);
      return undefined;
    } finally {
      setState({ busy: undefined });
    }
  }

  // --- Tools ---

  function applyToolMode() {
    const { tool, strokeColor, strokeWidth } = getState();
    const mayTouch = tool === 'move' || tool === 'text';
    for (const object of canvas.getObjects()) {
      if (isAuxiliary(object)) continue;
      const isFree = mayTouch && !isPicture(object);
      object.set({ selectable: isFree, evented: isFree });
    }
    canvas.isDrawingMode = tool === 'brush';
    canvas.defaultCursor = isDrawingTool(tool) ? 'crosshair' : tool === 'text' ? 'text' : 'default';
    if (tool === 'brush') {
      const brush = new fabric.PencilBrush(canvas);
      Object.assign(brush, { color: strokeColor, width: strokeWidth });
      canvas.freeDrawingBrush = brush;
    }
    canvas.requestRenderAll();
  }

  function setActiveTool(tool: EditorTool) {
    if (tool === getState().tool) return;
    // What is being typed ends first.
    if (tool !== 'move' && tool !== 'text') canvas.discardActiveObject();
    removeCropFrame(canvas);
    setState({ tool, selectedRatio: 0 });
    applyToolMode();
    if (tool === 'crop') initCrop(fabric, canvas);
    showSelection();
  }

  function selectRatio(selectedRatio: number) {
    setState({ selectedRatio });
    if (!canvas.cropFrame || selectedRatio === 0) initCrop(fabric, canvas);
    shapeCropFrame(canvas, selectedRatio);
  }

  function addObject(object: FabricObject) {
    canvas.add(object);
    setActiveTool('move');
    applyToolMode();
    canvas.setActiveObject(object);
    saveHistory();
  }

  function addText({ x, y } = { x: canvas.sheet.width / 2, y: canvas.sheet.height / 2 }) {
    addObject(
      new fabric.IText('输入文字', {
        ...{ left: x, top: y, originX: 'center', originY: 'center', fill: getState().strokeColor },
        ...{ fontFamily: '"SimHei", "Microsoft YaHei", sans-serif', fontWeight: 'bold', fontSize: 40 },
      }),
    );
  }

  function addMannequin() {
    const { width, height } = canvas.sheet;
    const scale = Math.min(1.15, Math.max(0.6, height / 700));
    const { strokeColor: color } = getState();
    addObject(createMannequin(fabric, { left: width / 2, top: height / 2, scale, color }));
  }

  async function finishShape() {
    const { tool, mosaicBlockSize } = getState();
    const { object, box } = drawing?.end() ?? {};
    drawing = undefined;
    if (tool === 'mosaic') {
      if (object) canvas.remove(object);
      if (box && box.w > 5 && box.h > 5) {
        const patch = await createMosaic(fabric, canvas, box, mosaicBlockSize).catch(error =>
          log.error('Failed to create mosaic image:', error),
        );
        if (patch) canvas.add(patch);
      }
    }
    object?.setCoords();
    setActiveTool('move');
    saveHistory();
  }

  const rebuildBase = (busy: string, failure: string, render: () => Promise<Blob>) =>
    whileBusy(busy, failure, async () => {
      const next = await readBaseSource(await render());
      setActiveTool('move');
      startWith(next);
    });

  async function applyCrop() {
    const region = cropRegion(canvas);
    setActiveTool('move');
    if (!region) return;
    await rebuildBase('正在裁剪…', '裁剪失败，图片没有改变', () => cropScene({ canvas, base }, region));
  }

  const turnTexts = { rotate90: '正在旋转…', flipH: '正在翻转…', flipV: '正在翻转…' };

  async function orient(orientation: Orientation) {
    canvas.discardActiveObject();
    await rebuildBase(turnTexts[orientation], '旋转或翻转失败，图片没有改变', () =>
      orientScene({ canvas, base }, orientation),
    );
  }

  // --- The selected object ---

  function changeSelected(change: (object: FabricObject) => void) {
    const object = selectedObject();
    if (!object) return;
    change(object);
    object.setCoords();
    saveHistory();
  }

  /** The look of what is drawn next, and of what is selected. `isDone` ends a drag over a slider. */
  function setStyle(style: Partial<EditorStyle>, isDone = true) {
    setState(style);
    const { tool, strokeColor, strokeWidth } = getState();
    if (canvas.freeDrawingBrush)
      Object.assign(canvas.freeDrawingBrush, { color: strokeColor, width: strokeWidth });
    const object = selectedObject();
    if (!object || (tool !== 'move' && tool !== 'text')) return;
    paint(object, style);
    canvas.requestRenderAll();
    if (isDone) saveHistory();
  }

  function handleDelete() {
    const objects = canvas.getActiveObjects().filter(object => !isAuxiliary(object));
    if (objects.length === 0) return;
    canvas.discardActiveObject();
    canvas.remove(...objects);
    saveHistory();
  }

  async function copy() {
    const object = canvas.getActiveObject();
    if (object && !isAuxiliary(object)) clipboard = await object.clone(EDITOR_CUSTOM_PROPS);
  }

  async function paste() {
    if (!clipboard) return;
    // Each further copy lies a little beside the last.
    clipboard.set({ left: clipboard.left + 10, top: clipboard.top + 10 });
    const pasted = await clipboard.clone(EDITOR_CUSTOM_PROPS);
    canvas.discardActiveObject();
    canvas.add(...(pasted instanceof fabric.ActiveSelection ? pasted.getObjects() : [pasted]));
    canvas.setActiveObject(pasted);
    saveHistory();
  }

  // --- Pointer ---

  function pressOn({ scenePoint, target, e }: TPointerEventInfo) {
    const { tool } = getState();
    if (e instanceof MouseEvent && e.button !== 0) return;
    if (tool === 'text' && !target) addText(scenePoint);
    if (isDrawingTool(tool) && !drawing)
      drawing = startShape(fabric, canvas, tool, { x: scenePoint.x, y: scenePoint.y }, getState());
  }

  function scroll({ e }: { e: WheelEvent }) {
    e.preventDefault();
    const { x, y } = centreOfView(canvas);
    const zoom = canvas.getZoom();
    layOut({ x: x + e.deltaX / zoom, y: y + e.deltaY / zoom });
  }

  canvas.on({
    'path:created': saveHistory,
    'object:modified': saveHistory,
    'object:moving': showSelection,
    'object:scaling': showSelection,
    'object:rotating': showSelection,
    'selection:created': syncSelectionStyles,
    'selection:updated': syncSelectionStyles,
    'selection:cleared': showSelection,
    'mouse:down': pressOn,
    'mouse:move': ({ scenePoint: { x, y } }) => drawing?.moveTo({ x, y }),
    'mouse:up': () => void (drawing && finishShape()),
    'mouse:wheel': scroll,
  });
  startWith(original);
  opened = history.current;
  if (await restoreDraft(fabric, canvas, original, options.draft)) {
    applyToolMode();
    saveHistory();
  }
  const resizing = new ResizeObserver(() => layOut(centreOfView(canvas)));
  resizing.observe(stage);

  return {
    state,
    setActiveTool,
    setStyle,
    setMosaicBlockSize: (mosaicBlockSize: number) => setState({ mosaicBlockSize }),
    setExportSize: (exportSize: PixelSize | null) => setState({ exportSize }),
    setZoomMode(zoomMode: EditorState['zoomMode']) {
      setState({ zoomMode });
      layOut();
    },
    /** The pixel of the source under a point of the window; nothing beside the picture. */
    pointerAt(event: { clientX: number; clientY: number }): Point | undefined {
      const { left, top } = stage.getBoundingClientRect();
      const [zoom, , , , x, y] = canvas.viewportTransform;
      const perPixel = base.width / canvas.sheet.width / zoom;
      const at = {
        x: Math.floor((event.clientX - left - x) * perPixel),
        y: Math.floor((event.clientY - top - y) * perPixel),
      };
      return at.x < 0 || at.y < 0 || at.x >= base.width || at.y >= base.height ? undefined : at;
    },

    addMannequin,
    selectRatio,
    applyCrop,
    cancelCrop: () => setActiveTool('move'),
    handleRotate: () => orient('rotate90'),
    handleFlip: (axis: 'H' | 'V') => orient(`flip${axis}`),
    replaceBase: (file: Blob) =>
      rebuildBase('正在打开图片…', '图片无法读取，请换一张', () => Promise.resolve(file)),

    handleHistory(direction: 'undo' | 'redo') {
      const snapshot = getState().busy ? undefined : history.go(direction);
      if (!snapshot) return;
      showHistory();
      void applySnapshot(snapshot);
    },
    /** Back to the picture as it was opened, which is a step of its own. */
    async clear() {
      if (!opened) return;
      setActiveTool('move');
      history.record(opened);
      showHistory();
      await applySnapshot(opened);
    },

    handleDelete,
    copy,
    paste,
    handleObjectRotate: () => changeSelected(object => object.rotate(object.angle + 90)),
    handleObjectFlipX: () => changeSelected(object => object.set({ flipX: !object.flipX })),
    handleObjectFlipY: () => changeSelected(object => object.set({ flipY: !object.flipY })),
    handleObjectCenter: () =>
      changeSelected(object => {
        const { width, height } = canvas.sheet;
        object.setPositionByOrigin(new fabric.Point(width / 2, height / 2), 'center', 'center');
      }),
    paintMannequin: (color: string) => changeSelected(object => paintMannequin(object, color)),
    bringToFront: () => changeSelected(object => canvas.bringObjectToFront(object)),
    bringForward: () => changeSelected(object => canvas.bringObjectForward(object)),
    sendBackward: () => changeSelected(object => canvas.sendObjectBackwards(object)),
    sendToBack: () => changeSelected(object => canvas.sendObjectToBack(object)),

    exportImage: () =>
      whileBusy('正在导出…', '导出失败，请重试', () => {
        setActiveTool('move');
        canvas.discardActiveObject();
        return exportImage({ canvas, base }, getState().exportSize);
      }),
    captureDraft,
    async dispose() {
      captureDraft();
      resizing.disconnect();
      await canvas.dispose();
      stage.replaceChildren();
    },
  };
}
