import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import type { Size } from '@/canvas/model/records';
import type { ImageEditKind } from '@/canvas/view/results/editedPictures';
import { toast } from '@/kit/dialogs/toast';
import { readAddressBlob } from '@/storage/media/assetBytes';
import { toDisplayMediaUrl } from '@/storage/media/displayUrl';
import { getImageNaturalSize } from '@/storage/media/naturalSize';
import { leaveDrawings } from './drawing/leaveDrawings';
import { createImageEditApi } from './editApi';
import { createImageEditState, type ImageEditState, imageEditStore } from './editState';
import { findTurnedContent } from './rotation/findTurnedContent';

const sketchLongSide = 1024;

function open(nodeId: string, state: ImageEditState) {
  imageEditStore.setState({ [nodeId]: state });
  return createImageEditApi(nodeId, state);
}

/** Opens an editor on a node's picture at once, and then finds out what it must know of that. */
export async function enterImageEditor(
  nodeId: string,
  editMode: ImageEditKind,
  source: string,
): Promise<void> {
  if (isCanvasReadonly() || !(await leaveDrawings([nodeId]))) return;
  const editor = open(nodeId, createImageEditState(editMode, { source }));
  const sourceSize = await getImageNaturalSize(source);
  if (!sourceSize) {
    editor.cancel();
    return toast.error('图片加载失败');
  }
  editor.change({ sourceSize, targetSize: sourceSize });
  if (editMode !== 'compress' && editMode !== 'rotate') return;
  const file = await readAddressBlob(toDisplayMediaUrl(source), 'image/png').catch(() => undefined);
  editor.change({ sourceBytes: file?.size ?? 'unknown' });
  if (editMode === 'rotate' && file)
    editor.change({ contentRect: await findTurnedContent(file, sourceSize) });
}

/** Opens an empty sheet of the node's shape to draw on. It is shown and saved on white. */
export async function enterSketch(nodeId: string, { width, height }: Size): Promise<void> {
  if (!(await leaveDrawings([nodeId]))) return;
  const scale = sketchLongSide / Math.max(width, height);
  const sourceSize = { width: Math.round(width * scale), height: Math.round(height * scale) };
  const sheet = Object.assign(document.createElement('canvas'), sourceSize);
  open(nodeId, createImageEditState('sketch', { source: sheet.toDataURL(), sourceSize }));
}
