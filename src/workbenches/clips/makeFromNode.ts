import { openDocument } from '@/canvas/model/openDocument';
import { newTimedId } from '@/common/recordId';
import { toast } from '@/kit/dialogs/toast';
import { type NodeWorkKind, startNodeWork } from '@/projects/nodeWork';
import { currentProject, leftOriginProject } from '@/projects/open/openProject';

const mediaWork: NodeWorkKind<never> = { name: 'clips.media', merge: () => undefined, endsWith: 'node' };

/**
 * Waits until what was made can come onto the canvas, and fails when its node has been deleted. A user who has left the
 * project reads it in place of the toast with this id.
 */
export type WhenBack = (made: string, toastId: string) => Promise<void>;

/** Makes media from those of a node. The job goes on while the user is in another project. */
export function makeFromNode(nodeId: string, make: (whenBack: WhenBack) => Promise<void>): Promise<void> {
  const originId = currentProject()?.id;
  const part = newTimedId('', Date.now());
  return startNodeWork(mediaWork, { nodeId, part }, ({ whenPresent }) =>
    make(async (made, id) => {
      if (leftOriginProject(originId))
        toast.success(`${made}已完成：关闭 Tavrel 前回到原项目，会放到画布上`, { id });
      await whenPresent().catch(() => {
        // An undo may have brought the node back.
        if (leftOriginProject(originId) || !openDocument.node(nodeId)) throw new Error('原节点已不在画布上');
      });
    }),
  ).ended;
}
