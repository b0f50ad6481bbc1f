import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import type { Size } from '@/canvas/model/records';
import type { ImageEditKind } from '@/canvas/view/results/editedPictures';
import { fnv1a } from '@/common/fnv1a';
import { toast } from '@/kit/dialogs/toast';
import { drafts } from '@/kit/drafts';
import { currentProject } from '@/projects/open/openProject';
import { getImageNaturalSize } from '@/storage/media/naturalSize';
import { readPicture } from '@/storage/media/readPicture';
import { leaveDrawings } from './drawing/leaveDrawings';
import { createImageEditApi } from './editApi';
import { createImageEditState, type ImageEditState, imageEditStore } from './editState';
import { findTurnedContent } from './rotation/findTurnedContent';

const sketchLongSide = 1024;

/** Opens an editor, with marks on the same picture from before a reload: only the user's leaving removes them. */
function open(nodeId: string, blank: ImageEditState) {
  // The project may give way to a copy of it, in which the drawing goes on.
  const place = () => `drawing/${currentProject()?.id}/${nodeId}/${blank.editMode}/${fnv1a(blank.source)}`;
  const annotations = drafts.read(place(), blank.annotations);
  // One undo removes all marks that came from the draft.
  const state = { ...blank, annotations, past: annotations.length > 0 ? [[]] : [] };
  imageEditStore.setState({ [nodeId]: state });
  const stop = imageEditStore.subscribe(({ [nodeId]: edit }, before) => {
    if (edit?.token !== state.token) {
      stop();
      // Without a source size the editor never had its picture, so the user hasn't given up the marks on it.
      if (before[nodeId]?.sourceSize) drafts.remove(place());
    } else if (edit.annotations !== before[nodeId]?.annotations) drafts.write(place(), edit.annotations);
  });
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
  const file = await readPicture(source).catch(() => undefined);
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
