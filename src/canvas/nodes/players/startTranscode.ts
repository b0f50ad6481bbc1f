import { createNewNodeId } from '@/canvas/model/commands/ids';
import { openDocument } from '@/canvas/model/openDocument';
import { handleVideoTranscodeResult } from '@/canvas/view/results/transcodes';
import { toAssetUrl } from '@/common/assetUrl';
import type { TranscodeRequest } from '@/common/bridge/mediaOpsApi';
import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import { toast } from '@/kit/dialogs/toast';
import { platformHost } from '@/platform/platformHost';
import { type NodeWorkKind, startNodeWork } from '@/projects/nodeWork';
import { persistLibraryMedia } from '@/storage/assets/persistMedia';
import { askMediaJob, MediaJobError } from '@/storage/media/hostJobs';
import { platformMedia } from '@/storage/media/platformMedia';
import { describeTranscodeError } from '../editors/sizing/transcoding';

const log = createLog('VideoTranscode');

/**
 * Only deleting its node stops a transcode: it goes on while another project is open, and its result waits until its
 * own project opens again.
 */
const transcodeWork: NodeWorkKind<never> = { name: 'transcode', endsWith: 'node', merge: () => undefined };

export interface TranscodeOrder {
  sourceNodeId: string;
  videoUrl: string;
  /** The film's length, from which percentages come. It may still be on its way: the node shows at once. */
  durationSeconds?: number | Promise<number | undefined>;
  /** Names the new node: "1080p MP4". */
  nameSuffix: string;
  settings: Pick<TranscodeRequest, 'format' | 'width' | 'height' | 'fps' | 'quality' | 'keepAudio'>;
}

const extensions = { 'mp4-h264': 'mp4', 'mp4-h265': 'mp4', mov: 'mov', 'webm-vp9': 'webm', gif: 'gif' };

/** Asks the host for a still of the film: not every browser decodes H.265, and the node would be a black box. */
async function posterOf(path: string): Promise<string | undefined> {
  const answer = await platformHost.process.extractVideoThumbnail(path);
  return answer.success ? persistLibraryMedia(answer.thumbnail, 'image') : undefined;
}

/** Makes another file of a film, in a node beside it. False when that can't be put on the canvas. */
export function startTranscode(order: TranscodeOrder): boolean {
  const { sourceNodeId, videoUrl, durationSeconds, nameSuffix, settings } = order;
  const { format } = settings;
  const nodeId = createNewNodeId();
  const jobId = crypto.randomUUID();
  const kind = format === 'gif' ? 'image' : 'video';

  const reportsProgress = typeof durationSeconds === 'number';
  handleVideoTranscodeResult({
    nodeId,
    kind,
    phase: 'placeholder',
    sourceNodeId,
    nameSuffix,
    reportsProgress,
  });
  if (!openDocument.node(nodeId)) return false;

  startNodeWork(transcodeWork, { nodeId }, async ({ signal }) => {
    const stopListening = platformHost.process.onVideoTranscodeProgress(progress => {
      if (progress.jobId === jobId && progress.percent !== null && !signal.aborted)
        handleVideoTranscodeResult({ nodeId, phase: 'progress', percent: progress.percent });
    });
    signal.addEventListener('abort', () => {
      void platformHost.process.cancelVideoTranscode(jobId);
      // Undo may bring the node back, and nobody fills it any more.
      handleVideoTranscodeResult({ nodeId, phase: 'error', message: '转码已取消，请删除后重新转码' });
    });
    try {
      const seconds = await durationSeconds;
      const { path } = await askMediaJob(
        'transcodeVideo',
        rootPath => ({
          ...settings,
          jobId,
          videoUrl,
          durationSeconds: seconds,
          output: { rootPath, filename: `transcode-${Date.now()}.${extensions[format]}` },
        }),
        { signal },
      );
      if (signal.aborted) {
        const answer = await platformMedia().deleteAssetFile?.(path);
        if (answer && !answer.success) log.warn('无主的转码结果未能删除', path, answer.error);
        return;
      }
      const thumbnail = format === 'mp4-h265' ? await posterOf(path).catch(() => undefined) : undefined;
      const film = { videoUrl: toAssetUrl(path), localFilePath: path, thumbnail };
      handleVideoTranscodeResult({ nodeId, kind, phase: 'done', sourceNodeId, ...film });
      toast.success(`转码完成：${nameSuffix}`);
    } catch (error) {
      if (signal.aborted) return;
      log.error('转码失败', error);
      const isCancelled = error instanceof MediaJobError && 'cancelled' in error.answer;
      const said = error instanceof MediaJobError ? error.answer.error : errorMessage(error);
      const message = isCancelled ? '转码被中止' : describeTranscodeError(said);
      handleVideoTranscodeResult({ nodeId, phase: 'error', message });
      toast.error(message);
    } finally {
      stopListening();
    }
  });
  return true;
}
