/*
 * Ties a node id and one snapshot of its editor to the calls that change, cancel or save it in the
 * shared store. Each call looks the editor up anew and compares tokens before it acts. A save
 * renders the marks, hands the picture on as a result of the node, and closes the editor only when
 * that reports success.
 */
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { handleImageEditResult } from '@/canvas/view/results/editedPictures';
import { createLog } from '@/common/log';
import { toast } from '@/kit/dialogs/toast';
import { readImageBlobSize } from '@/storage/media/naturalSize';
import { closeImageEditors, type ImageEditState, imageEditStore } from './editState';
import { nameSuffixOf, renderEdit } from './renderEdit';

const log = createLog('canvas');

type EditChange = Partial<ImageEditState> | ((state: ImageEditState) => Partial<ImageEditState>);

/**
 * An editor as its bar and its stage see it: the state, and the ways to change and end it. After it has closed, its
 * calls do nothing: answers may come late.
 */
export function createImageEditApi(nodeId: string, state: ImageEditState) {
  function current() {
    const now = imageEditStore.getState()[nodeId];
    // An api made for token 3 finds nothing once the node's editor was reopened with token 4.
    return now?.token === state.token ? now : undefined;
  }

  function change(given: EditChange) {
    const now = current();
    // A function such as undo gets the state of this moment, not the snapshot. The store merges
    // the one key, so other nodes' editors stay.
    if (now)
      imageEditStore.setState({
        [nodeId]: { ...now, ...(typeof given === 'function' ? given(now) : given) },
      });
  }

  function cancel() {
    if (current()) closeImageEditors([nodeId]);
  }

  async function save() {
    const edit = current();
    // `saving` is set before the first await, so a second click ends here.
    if (!edit || edit.saving || isCanvasReadonly()) return;
    change({ saving: true });
    try {
      const src = await renderEdit(edit);
      const pixels = await readImageBlobSize(src);
      // Closed while rendering: the picture is dropped and no result is made.
      if (!current()) return;
      const isSaved = await handleImageEditResult({
        sourceNodeId: nodeId,
        src,
        pixels,
        kind: edit.editMode,
        nameSuffix: nameSuffixOf(edit),
      });
      if (isSaved) cancel();
      else change({ saving: false });
    } catch (error) {
      log.error('an edited picture could not be made:', error);
      if (current()) toast.failure('保存失败', error);
      change({ saving: false });
    }
  }

  return { ...state, change, cancel, save };
}

export type ImageEditApi = ReturnType<typeof createImageEditApi>;

export function useImageEdit(nodeId: string): ImageEditApi | undefined {
  const state = imageEditStore(editors => editors[nodeId]);
  return state && createImageEditApi(nodeId, state);
}
