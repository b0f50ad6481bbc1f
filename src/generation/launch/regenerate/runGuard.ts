import { hasNodeContent } from '@/canvas/model/nodeContent';
import { openDocument } from '@/canvas/model/openDocument';
import type { CanvasNodeData } from '@/canvas/model/records';
import { toast } from '@/kit/dialogs/toast';
import { currentProject } from '@/projects/open/openProject';
import { hasResumingTask, hasRunningTask } from '../../runner/runTables';

const throttleMs = 2000;

export const tooFastText = '点击过快，2s后可重试！';
export const preparingText = '正在准备上一次运行，请稍候';

/** A failed node without media has nothing to lose: its retry needs no new node. */
export const isInPlaceRerun = (runInPlace: boolean | undefined, data: CanvasNodeData): boolean =>
  Boolean(runInPlace) || (data.status === 'error' && !hasNodeContent(data));

/** A copied project's nodes have the same ids. */
const placeOf = (nodeId: string) => JSON.stringify([currentProject()?.id, nodeId]);

function tell(reason: string, duration?: number): string {
  toast.warning(reason, { position: 'center', duration });
  return reason;
}

/** Keeps a second request for the same node from being paid too. */
export function createRunGuard() {
  const lastRunAt = new Map<string, number>();
  const preparing = new Set<string>();
  return {
    /**
     * Refuses a run that makes new nodes while the node's last one is prepared, and a moment after it was asked for. Answers
     * the reason, which the user has been told.
     */
    refuseRepeat(nodeId: string): string | undefined {
      const place = placeOf(nodeId);
      for (const [other, at] of lastRunAt) if (performance.now() - at >= throttleMs) lastRunAt.delete(other);
      if (preparing.has(place)) return tell(preparingText);
      if (lastRunAt.has(place)) return tell(tooFastText, 1000);
      lastRunAt.set(place, performance.now());
      return undefined;
    },
    /** The reason why a node can't take a run now. */
    describeBusy(nodeId: string): string | undefined {
      if (preparing.has(placeOf(nodeId))) return preparingText;
      if (openDocument.node(nodeId)?.data.status === 'loading') return '该节点正在生成中，请等本次跑完再运行';
      const isWorking = hasRunningTask(nodeId) || hasResumingTask(nodeId);
      return isWorking ? '该节点的上一次任务仍在后台执行，请稍候或点「重新连接」接回结果' : undefined;
    },
    async whilePreparing<Result>(nodeId: string, prepare: () => Promise<Result>): Promise<Result> {
      const place = placeOf(nodeId);
      preparing.add(place);
      try {
        return await prepare();
      } finally {
        preparing.delete(place);
      }
    },
  };
}
