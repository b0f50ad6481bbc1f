import { asStarted, type startUnasked } from '@/canvas/model/commands/unasked';
import { sizeLikeMediumOf } from '@/canvas/model/mediaSize';
import { contentNode } from '@/canvas/view/results/besideSource';
import { errorMessage } from '@/common/errors';
import { sendWindowEvent, type WindowEvents } from '@/common/windowEvents';
import { promptDesktopOnly } from '@/kit/dialogs/promptDesktopOnly';
import { toast } from '@/kit/dialogs/toast';
import { askMediaJob, canEditMedia } from '@/storage/media/hostJobs';
import { addMadeMedia } from '../../clips/addMadeMedia';
import { makeFromNode, type WhenBack } from '../../clips/makeFromNode';
import { requireStorageRoot } from '../../clips/storageRoot';

type Request = WindowEvents['orvex_extract_audio_task'];

const id = 'extract-audio';

/** Separates a film into its picture and its sound. Answers the reason of a failure, which the user has been told. */
async function extract(
  { nodeId, videoUrl }: Request,
  whenBack: WhenBack,
  add: typeof startUnasked,
): Promise<string | undefined> {
  if (!canEditMedia('extractAudio')) {
    void promptDesktopOnly('音频分离');
    return '浏览器版不支持音频分离';
  }
  if (!contentNode(nodeId)) {
    toast.error('源视频节点不存在');
    return '源视频节点不存在';
  }
  toast.info('正在分离音频与无声视频…', { id });
  try {
    await requireStorageRoot();
    const time = Date.now();
    const { audioPath, videoPath } = await askMediaJob('extractAudio', rootPath => ({
      videoUrl,
      rootPath,
      filename: `extract-audio-${nodeId}-${time}.mp3`,
      videoFilename: `muted-video-${nodeId}-${time}.mp4`,
    }));
    await whenBack('音频分离', id);
    const named = (feature: string) => ({ feature, prompt: feature });
    const size = sizeLikeMediumOf(contentNode(nodeId));
    const added = add(() =>
      addMadeMedia(nodeId, [
        { kind: 'video', path: videoPath, size, ...named('无声视频') },
        { kind: 'audio', path: audioPath, ...named('分离音频') },
      ]),
    );
    if (added.length === 0) throw new Error('源视频节点不存在');
    toast.success('已分离出音频与无声视频', { id });
    return undefined;
  } catch (error) {
    const message = errorMessage(error) || '未知错误';
    toast.error(`音频分离失败: ${message}`, { id });
    return message;
  }
}

export async function runExtractAudioTask(request: Request): Promise<void> {
  const add = asStarted();
  let failure: string | undefined;
  await makeFromNode(request.nodeId, async whenBack => {
    failure = await extract(request, whenBack, add);
  });
  sendWindowEvent('orvex_extract_audio_settled', {
    nodeId: request.nodeId,
    status: failure === undefined ? 'success' : 'error',
    ...(failure !== undefined && { errorMessage: failure }),
  });
}
