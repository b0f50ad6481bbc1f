import type { TimeRange } from '@/common/bridge/mediaOpsApi';
import { promptDesktopOnly } from '@/kit/dialogs/promptDesktopOnly';
import { toast } from '@/kit/dialogs/toast';
import { recordOpSettle } from '@/platform/telemetry/taskTelemetry';
import { addMadeMedia } from '../../clips/addMadeMedia';
import { canCut, cutToFile } from '../../clips/cutToFile';
import { makeFromNode } from '../../clips/makeFromNode';
import { formatViewTime } from '../logic/times';

interface Selection extends TimeRange {
  nodeId: string;
  videoUrl: string;
}

/** Cuts the selection into a film of its own beside the node. */
export async function exportSelection({ nodeId, videoUrl, start, end }: Selection): Promise<void> {
  if (!canCut()) return promptDesktopOnly('视频裁剪');
  return makeFromNode(nodeId, async whenBack => {
    const operation = { featureKey: 'tool.video-editor', op: 'video_trim', startedAt: Date.now() } as const;
    const id = `trim-${nodeId}`;
    const span = `${formatViewTime(start)} – ${formatViewTime(end)}`;
    toast.info('正在裁剪…', { id });
    try {
      const { path } = await cutToFile({ videoUrl, start, end, name: id });
      recordOpSettle({ ...operation, status: 'success' });
      await whenBack('视频裁剪', id);
      const [made] = addMadeMedia(nodeId, [
        { kind: 'video', path, feature: '视频裁剪', prompt: `裁剪 ${span}` },
      ]);
      if (!made) throw new Error('原视频节点已不在画布上');
      toast.success(`已裁剪导出 ${span}，画布上已落新视频节点`, { id });
    } catch (error) {
      recordOpSettle({ ...operation, status: 'failed', errorCode: 'TRIM_FAILED' });
      toast.failure('裁剪失败', error, { id });
    }
  });
}
