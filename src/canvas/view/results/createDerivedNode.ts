import { onNodeDrop } from '@/canvas/model/commands/addNodes';
import { requestNodeFocus } from '@/canvas/model/commands/nodeFocus';
import type { CanvasNodeData, Point } from '@/canvas/model/records';
import { createLog } from '@/common/log';
import { toast } from '@/kit/dialogs/toast';
import { saveFailedText } from './derivedImages';
import { failNode, settleNode, storePictureOf } from './pendingNodes';

const log = createLog('Editor');

interface DerivedNodeRequest {
  position: Point;
  data: CanvasNodeData;
  /** The ids of the nodes that feed it. */
  sources: readonly string[];
  image: Blob;
  persist: { projectId: string; baseName: string };
  /** Gets the data with the saved picture in it, and answers what the node keeps. */
  finalize(saved: CanvasNodeData): CanvasNodeData;
}

/**
 * Adds the result of a workbench that places and names it itself. The node is there at once, and gets its picture when
 * that is saved. Answers whether it could be saved: the workbench has the only other copy.
 */
export async function createDerivedNode({
  position,
  data,
  sources,
  image,
  persist,
  finalize,
}: DerivedNodeRequest): Promise<boolean> {
  const id = onNodeDrop(
    'UNIVERSAL',
    position,
    { ...data, status: 'loading', loadingStartedAt: Date.now(), importKind: 'derive' },
    sources,
  );
  if (!id) return false;
  requestNodeFocus(id);
  try {
    settleNode(id, finalize({ ...data, ...(await storePictureOf(id, image, persist)) }));
    return true;
  } catch (error) {
    log.error('成品落盘失败:', error);
    failNode(id, saveFailedText);
    toast.error(saveFailedText);
    return false;
  }
}
