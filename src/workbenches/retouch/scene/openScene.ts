import type { FabricImage } from 'fabric';
import { createLog } from '@/common/log';
import { isSamePicture } from '@/generation/results/samePicture';
import { toast } from '@/kit/dialogs/toast';
import { downloadBlob } from '@/kit/downloadBlob';
import type { RetouchHistoryItem } from '../../pictureRuns/history';
import type { Rect, Shot } from '../records';
import { photoGrid, takeShot, tooLargeText } from './capture';
import { addImage, openCore, openStage, type SceneCore, type SceneState } from './core';
import { startDrafts } from './drafts';
import { startDrawing } from './drawing';
import { createFraming } from './framing';
import { centreOf, intersect, paddedUnionRect, type RetouchView } from './geometry';
import { createSceneHistory, describeObjects, reviveObjects } from './history';
import { boxOf, draftNodeIdOf, isBase, isImageObject } from './objects';
import { createPicturePool, type PicturePool } from './pictures';
import { openViewport } from './viewport';

const log = createLog('RetouchCanvas');

/** What a canvas is opened with again. Its pictures are still there. */
export interface KeptScene {
  objects: string;
  pool: PicturePool;
  view: RetouchView;
  state: Pick<SceneState, 'tool' | 'style' | 'dismissedDraftIds' | 'removedDraftIds' | 'draftPlaces'>;
}

/** What outlives the page: the marks without any pictures, and where their photo lay. */
export interface StoredMarks {
  photo: Rect;
  objects: string;
}

interface SceneOptions {
  stage: HTMLElement;
  imageUrl: string;
  isBoard: boolean;
  kept?: KeptScene;
  /** For when nothing else was kept. */
  marks?: StoredMarks;
  /** Hears of the marks after each change; of nothing when there are none. */
  onMarks?(marks: StoredMarks | undefined): void;
}

const isOfShape = ({ width, height }: Rect, { naturalWidth: w, naturalHeight: h }: HTMLImageElement) =>
  Math.abs((width * h) / (height * w) - 1) < 0.01;

export type RetouchScene = Awaited<ReturnType<typeof openScene>>;

/** The photo in the middle of the stage, with room around it for marks. */
function placeBase({ naturalWidth: w, naturalHeight: h }: HTMLImageElement, stage: Rect): Rect {
  const scale = Math.min((0.72 * stage.height) / h, (0.72 * stage.width) / w) || 1;
  const [width, height] = [w * scale, h * scale];
  const { x, y } = centreOf(stage);
  return { left: x - width / 2, top: y - height / 2, width, height };
}

/** The panel's canvas: a photo, the marks on it, its results, and what the user can do with them. */
export async function openScene({ stage, imageUrl, isBoard, kept, marks, onMarks }: SceneOptions) {
  const pool = kept?.pool ?? createPicturePool();
  const opened = await openCore({ stage, pool, isBoard }, kept?.state ?? {});
  const { canvas, state, base, fabric } = opened;
  const history = createSceneHistory(opened, {
    onRestored: () => drafts.realign(),
    onChange(text) {
      const photo = base();
      // Of a photo that has been cropped, what was drawn before that is kept.
      if (!photo || pool.sourceOf(photo)?.isCropped !== false) return;
      const objects = (JSON.parse(text) as { type: string }[]).filter(({ type }) => type !== 'Image');
      onMarks?.(objects.length > 0 ? { photo: boxOf(photo), objects: JSON.stringify(objects) } : undefined);
    },
  });
  const core: SceneCore = { ...opened, record: history.record };
  const viewport = openViewport(core);
  const drawing = startDrawing(core, viewport);
  const framing = createFraming(core, drawing.setTool);
  const drafts = startDrafts(core);
  let clipboard: FabricImage | undefined;
  let isClosed = false;
  /** None before the panel has shown its results. */
  let shownIds: Set<string> | undefined;

  drawing.onRemoved(objects => {
    const ids = objects.flatMap(object => draftNodeIdOf(object) ?? []);
    const { dismissedDraftIds } = state.getState();
    if (ids.length > 0) state.setState({ dismissedDraftIds: [...dismissedDraftIds, ...ids] });
  });

  function withoutMarks(error: unknown) {
    log.error('会话恢复失败：', error);
    toast.error('上次的编辑内容恢复失败');
    return [];
  }

  /** The picture of a layers node may have been drawn anew since. */
  async function takeNewest(photo: FabricImage) {
    const { address, isCropped, box } = pool.sourceOf(photo) ?? {};
    if (typeof address === 'string' && !isSamePicture(address, imageUrl))
      photo.setElement(await pool.load(imageUrl, isCropped ? box : undefined));
  }

  async function fill() {
    if (kept) {
      try {
        canvas.add(...(await reviveObjects(core, kept.objects)));
        viewport.show(kept.view);
        const photo = base();
        if (photo) return await takeNewest(photo);
      } catch (error) {
        withoutMarks(error);
      }
      canvas.remove(...canvas.getObjects());
    }
    const element = await pool.load(imageUrl);
    if (!marks || !isOfShape(marks.photo, element)) {
      addImage(core, element, placeBase(element, openStage(core)), { isBase: true });
      return;
    }
    addImage(core, element, marks.photo, { isBase: true });
    canvas.add(...(await reviveObjects(core, marks.objects).catch(withoutMarks)));
    viewport.fit();
  }

  const selectedImage = () => {
    const [object, ...more] = canvas.getActiveObjects();
    return isImageObject(object) && more.length === 0 ? object : undefined;
  };

  /** A copy is the user's own: it is neither the photo nor a result. */
  function placeCopy(source: FabricImage): FabricImage {
    const { left, top, width, height } = boxOf(source);
    const copy = addImage(core, source.getElement() as HTMLImageElement, {
      left: left + width + 24,
      top,
      width,
      height,
    });
    canvas.setActiveObject(copy);
    history.record();
    return copy;
  }

  async function applyCrop(image: FabricImage) {
    const whole = boxOf(image);
    const framed = framing.apply();
    const part = framed && intersect(whole, framed);
    if (!part) {
      toast.info('裁剪框与图片没有重叠，已取消裁剪');
      return;
    }
    try {
      const source = pool.sourceOf(image);
      if (!source) throw new Error('图片已不存在');
      const { address, box } = source;
      const [perX, perY] = [box.w / whole.width, box.h / whole.height];
      const element = await pool.load(address, {
        x: box.x + Math.round((part.left - whole.left) * perX),
        y: box.y + Math.round((part.top - whole.top) * perY),
        w: Math.max(1, Math.round(part.width * perX)),
        h: Math.max(1, Math.round(part.height * perY)),
      });
      const at = canvas.getObjects().indexOf(image);
      // Undone or deleted meanwhile.
      if (at < 0) return;
      const cropped = addImage(core, element, part, { isBase: isBase(image) });
      canvas.remove(image);
      canvas.moveObjectTo(cropped, at);
      canvas.setActiveObject(cropped);
      canvas.requestRenderAll();
      history.record();
    } catch (error) {
      log.error('裁剪失败：', error);
      toast.error('裁剪失败，请重试');
    }
  }

  let cropped: FabricImage | undefined;

  /** A part of the canvas, as pictures for the model; nothing when that failed. The first of them comes early. */
  async function shoot(region: () => Rect, onPreview: (screenshot: Blob) => void): Promise<Shot | undefined> {
    // The user sees that something happens before the page is busy with it.
    await new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)));
    try {
      const taken = { part: photoGrid(core).toFile(region()), objects: describeObjects(core) };
      const shot = await takeShot({ canvas, fabric, pool, base }, region(), onPreview);
      if (isClosed) return undefined;
      toast.success('已截取所选范围');
      return { ...shot, taken };
    } catch (error) {
      if (isClosed) return undefined;
      log.error('画布导出失败：', error);
      const isTooLarge = error instanceof Error && error.message === tooLargeText;
      toast.error(isTooLarge ? tooLargeText : '画布截图失败，请重试');
      return undefined;
    }
  }

  function dispose() {
    isClosed = true;
    for (const part of [drafts, drawing, viewport]) part.stop();
    void canvas.dispose();
    stage.replaceChildren();
  }

  try {
    await fill();
  } catch (error) {
    log.error('Failed to load image:', error, imageUrl);
    toast.error('图片加载失败');
    dispose();
    throw error;
  }
  drawing.applyTool();
  canvas.renderAll();
  history.record();

  return {
    state,
    isBoard,
    viewport,
    setTool: drawing.setTool,
    setStyle: drawing.setStyle,
    isWriting: drawing.isWriting,
    endWriting: drawing.endWriting,
    deleteSelection: drawing.deleteSelection,
    /** Lets go of the tool, or else of what is selected. False when there was neither. */
    letGo(): boolean {
      if (state.getState().tool !== 'select') drawing.setTool('select');
      else if (!canvas.discardActiveObject()) return false;
      canvas.requestRenderAll();
      return true;
    },
    undo() {
      if (!drawing.dropBegun()) history.undo();
    },
    redo: history.redo,

    showResults(items: readonly RetouchHistoryItem[]) {
      drafts.show(items);
      const [newest] = items;
      const isNew = shownIds && newest && !shownIds.has(newest.nodeId);
      shownIds = new Set(items.map(({ nodeId }) => nodeId));
      const place = isNew && drafts.placeOf(newest.nodeId);
      if (place) viewport.reveal(place);
    },
    fit: () => viewport.fit(drafts.awaitedPlaces()),
    placeDraft: drafts.place,
    removeFailure(nodeId: string) {
      state.setState({ removedDraftIds: [...state.getState().removedDraftIds, nodeId] });
      history.record();
    },

    duplicate() {
      const image = selectedImage();
      if (image) placeCopy(image);
    },
    copy() {
      clipboard = selectedImage() ?? clipboard;
    },
    /** False when nothing was copied here. Repeated, it makes a row. */
    paste(): boolean {
      if (!clipboard) return false;
      clipboard = placeCopy(clipboard);
      return true;
    },
    forgetCopy() {
      clipboard = undefined;
    },
    /** The selected picture at its full size. */
    async exportSelected(): Promise<Blob | undefined> {
      const image = selectedImage();
      return image && pool.exportPng(image);
    },
    async downloadSelected() {
      const image = selectedImage();
      if (!image) return;
      try {
        downloadBlob(await pool.exportPng(image), `修图-${Date.now()}.png`);
      } catch (error) {
        log.error('下载导出失败：', error);
        toast.error('导出图片失败，请重试');
      }
    },

    beginCrop() {
      cropped = selectedImage();
      if (!cropped) return;
      const box = boxOf(cropped);
      framing.begin('crop', paddedUnionRect([box], -0.1 * Math.min(box.width, box.height)) ?? box);
    },
    beginSnapshot() {
      if (state.getState().framing === 'snapshot') return;
      drawing.endWriting();
      const region = paddedUnionRect(
        canvas
          .getObjects()
          .filter(object => !draftNodeIdOf(object))
          .map(boxOf),
      );
      if (region) framing.begin('snapshot', region);
      else toast.warning('画布上还没有内容可截取');
    },
    cancelFrame: framing.cancel,
    async applyCrop() {
      if (cropped) await applyCrop(cropped);
    },
    /** Captures what the frame holds. */
    async applySnapshot(onPreview: (screenshot: Blob) => void): Promise<Shot | undefined> {
      const region = framing.apply();
      return region && shoot(() => region, onPreview);
    },
    /** The user has drawn since. One of an earlier run stays as it was. */
    isOutdated: ({ taken }: Shot) => taken !== undefined && taken.objects !== describeObjects(core),
    /** Captures the same part of the photo once more. */
    retake: async ({ taken }: Shot, onPreview: (screenshot: Blob) => void) =>
      taken && shoot(() => photoGrid(core).toCanvas(taken.part), onPreview),

    /** Closes the canvas. Its pictures stay until `pool` is released. */
    close(): KeptScene {
      drawing.endWriting();
      framing.cancel();
      canvas.discardActiveObject();
      const { tool, style, dismissedDraftIds, removedDraftIds, draftPlaces } = state.getState();
      const objects = describeObjects(core);
      const view = viewport.view();
      dispose();
      return { objects, pool, view, state: { tool, style, dismissedDraftIds, removedDraftIds, draftPlaces } };
    },
  };
}
