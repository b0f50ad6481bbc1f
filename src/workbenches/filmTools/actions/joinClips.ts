import { promptDesktopOnly } from '@/kit/dialogs/promptDesktopOnly';
import { toast } from '@/kit/dialogs/toast';
import { recordOpSettle } from '@/platform/telemetry/taskTelemetry';
import { toDisplayMediaUrl } from '@/storage/media/displayUrl';
import { askMediaJob, canEditMedia } from '@/storage/media/hostJobs';
import { addMadeMedia } from '../../clips/addMadeMedia';
import { forgetClips } from '../../clips/chosenClips';
import { makeFromNode } from '../../clips/makeFromNode';
import { requireStorageRoot } from '../../clips/storageRoot';
import { type JoinClip, joinLimitMessage } from '../logic/joinList';

interface JoinRequest {
  nodeId: string;
  videoUrl: string;
  /** The node's own film comes first. */
  clips: readonly JoinClip[];
}

export const canJoin = (): boolean => canEditMedia('mergeVideos');

/** 0 where it can't be told. Only the first byte is read: the film may be larger than the page's memory. */
async function byteSizeOf(videoUrl: string): Promise<number> {
  const reading = new AbortController();
  const { signal } = reading;
  try {
    const response = await fetch(toDisplayMediaUrl(videoUrl), { headers: { Range: 'bytes=0-0' }, signal });
    const total =
      response.headers.get('content-range')?.split('/')[1] ?? response.headers.get('content-length');
    return response.ok ? Number(total) || 0 : 0;
  } catch {
    return 0;
  } finally {
    reading.abort();
  }
}

async function bytesOf({ name, file }: JoinClip) {
  const buffer = await file?.arrayBuffer().catch(() => undefined);
  if (!buffer) throw new Error(`无法读取视频片段：${name}`);
  if (buffer.byteLength === 0) throw new Error('视频片段不能为空');
  return { videoData: new Uint8Array(buffer) };
}

async function join({ nodeId, videoUrl, clips }: JoinRequest) {
  const added = clips.slice(1);
  const message = joinLimitMessage([await byteSizeOf(videoUrl), ...added.map(({ file }) => file?.size ?? 0)]);
  if (message) throw new Error(message);
  await requireStorageRoot();
  const inputs = [{ videoUrl }, ...(await Promise.all(added.map(bytesOf)))];
  const { path, warning } = await askMediaJob('mergeVideos', rootPath => ({
    clips: inputs,
    output: { rootPath, filename: `merge-${nodeId}-${Date.now()}.mp4` },
  }));
  if (warning) toast.warning(warning);
  if (!path) throw new Error('拼接失败');
  return path;
}

/** Joins films in their order into a new one beside the node. */
export async function joinClips(request: JoinRequest): Promise<void> {
  if (!canJoin()) return promptDesktopOnly('视频拼接');
  return makeFromNode(request.nodeId, async whenBack => {
    const { nodeId, clips } = request;
    const operation = { featureKey: 'tool.video-editor', op: 'video_merge', startedAt: Date.now() } as const;
    const id = `merge-${nodeId}`;
    toast.info('正在拼接…', { id });
    try {
      const path = await join(request);
      recordOpSettle({ ...operation, status: 'success' });
      await whenBack('视频拼接', id);
      const prompt = `拼接 ${clips.length} 段`;
      const [made] = addMadeMedia(nodeId, [{ kind: 'video', path, feature: '视频拼接', prompt }]);
      if (!made) throw new Error('原视频节点已不在画布上');
      forgetClips(nodeId);
      toast.success(`已按顺序拼接 ${clips.length} 段视频，并添加到画布`, { id });
    } catch (error) {
      recordOpSettle({ ...operation, status: 'failed', errorCode: 'MERGE_FAILED' });
      toast.failure('拼接失败', error, { id });
    }
  });
}
