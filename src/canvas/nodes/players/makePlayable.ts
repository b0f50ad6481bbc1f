import { createNewNodeId } from '@/canvas/model/commands/ids';
import { toAssetUrl } from '@/common/assetUrl';
import { errorMessage } from '@/common/errors';
import { sendWindowEvent } from '@/common/windowEvents';
import { platformHost } from '@/platform/platformHost';
import { askMediaJob } from '@/storage/media/hostJobs';

export const canMakePlayable = () => platformHost.capabilities.ffmpeg;

/** Makes a film that the browser decodes from one that it doesn't. It comes as a node beside its source. */
export async function makePlayable(sourceNodeId: string, videoUrl: string): Promise<void> {
  const nodeId = createNewNodeId();
  const jobId = crypto.randomUUID();
  const event = 'video-transcode-node-progress';
  sendWindowEvent(event, { nodeId, phase: 'placeholder', sourceNodeId, nameSuffix: 'H.264' });
  const stopListening = platformHost.process.onVideoTranscodeProgress(progress => {
    if (progress.jobId === jobId && progress.percent !== null)
      sendWindowEvent(event, { nodeId, phase: 'progress', percent: progress.percent });
  });
  try {
    const { path } = await askMediaJob('transcodeVideo', rootPath => ({
      jobId,
      videoUrl,
      format: 'mp4-h264',
      quality: 'high',
      keepAudio: true,
      output: { rootPath, filename: `${Date.now()}_h264.mp4` },
    }));
    sendWindowEvent(event, {
      nodeId,
      phase: 'done',
      sourceNodeId,
      videoUrl: toAssetUrl(path),
      localFilePath: path,
    });
  } catch (error) {
    sendWindowEvent(event, { nodeId, phase: 'error', message: errorMessage(error) });
  } finally {
    stopListening();
  }
}
