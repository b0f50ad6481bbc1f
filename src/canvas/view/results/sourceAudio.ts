import { createNewNodeId } from '@/canvas/model/commands/ids';
import { nodeDisplaySize } from '@/canvas/model/geometry';
import { promptReverseViewMode } from '@/canvas/model/promptReverse';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import type { ContentNode } from '@/canvas/model/records';
import { toAssetUrl } from '@/common/assetUrl';
import { errorMessage } from '@/common/errors';
import type { HostResult } from '@/common/results';
import { toast } from '@/kit/dialogs/toast';
import { platformHost } from '@/platform/platformHost';
import { recordOpSettle } from '@/platform/telemetry/taskTelemetry';
import { askMediaJob, MediaJobError } from '@/storage/media/hostJobs';
import { resolveStorageRoot } from '@/storage/storageRoot';
import { addBesideSource, contentNode } from './besideSource';
import { madeFrom } from './derivedImages';

type MuxAnswer = Omit<HostResult, 'success'> & { path?: string };

const inFlight = new Set<string>();

/** The film whose prompt reverse a generated film was made from: its key frames lead back to it. */
export function findReverseSourceVideo({ data }: ContentNode): ContentNode | undefined {
  if (!data.video) return undefined;
  return (data.refNodeIds ?? [])
    .map(id => contentNode(id)?.data)
    .filter(frame => frame?.mode === 'IMAGE' && frame.viewModeName === promptReverseViewMode)
    .map(frame => contentNode(frame?.refNodeIds?.[0]))
    .find(film => film?.data.video);
}

async function mux(generated: ContentNode, source: ContentNode): Promise<MuxAnswer> {
  if (!platformHost.capabilities.ffmpeg) return { error: '保留原音轨需要桌面版', code: 'NO_API' };
  if (!(await resolveStorageRoot({ ensureDefault: true })))
    return { error: '未找到可用的存储路径，请先在设置中配置存储目录', code: 'NO_ROOT' };
  return askMediaJob('promptReverseMuxSourceAudio', rootPath => ({
    videoUrl: generated.data.video ?? '',
    sourceUrl: source.data.video ?? '',
    output: { rootPath, filename: `source-audio-${generated.id}-${Date.now()}.mp4` },
  })).catch(error => {
    if (error instanceof MediaJobError) return { error: error.message, code: error.answer.code };
    throw error;
  });
}

/** Makes a copy of a generated film with the sound of the film that it was reversed from. */
export async function keepSourceAudio(nodeId: string): Promise<void> {
  if (isCanvasReadonly()) return;
  const generated = contentNode(nodeId);
  const source = generated && findReverseSourceVideo(generated);
  if (!generated || !source) return toast.error('找不到这个视频对应的反推原视频');
  if (inFlight.has(nodeId)) return toast.info('正在保留原音轨，请稍候');

  inFlight.add(nodeId);
  toast.info('正在保留原音轨…');
  const operation = { featureKey: 'tool.prompt-reverse', op: 'source_audio', startedAt: Date.now() } as const;
  const { path, error, code } = await mux(generated, source).catch(
    (thrown): MuxAnswer => ({
      error: `保留原音轨失败：${errorMessage(thrown)}`,
      code: 'SOURCE_AUDIO_FAILED',
    }),
  );
  inFlight.delete(nodeId);
  if (!path) {
    recordOpSettle({ ...operation, status: 'failed', errorCode: code });
    return toast.error(error ?? '保留原音轨失败：未知错误');
  }
  const id = createNewNodeId();
  const film = {
    mode: 'VIDEO',
    video: toAssetUrl(path),
    localFilePath: path,
    prompt: '保留原音轨',
    status: 'success',
  } as const;
  const options = {
    id,
    feature: '保留原音轨',
    size: nodeDisplaySize(generated),
    select: false,
  };
  const isAdded = addBesideSource(nodeId, madeFrom([generated], film, id), options) !== undefined;
  recordOpSettle({ ...operation, status: 'success' });
  if (isAdded) toast.success('已保留原音轨，新视频已添加到画布');
  else toast.info(`已保留原音轨。原视频节点不在当前画布上，新视频保存在 ${path}`, 15_000);
}
