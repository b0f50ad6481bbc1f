import { announceBalanceChange } from '@/account/wallet/balance/credits';
import { toAssetUrl } from '@/common/assetUrl';
import { scopeTaskId } from '@/models/contract/taskIds';
import { hostReferenceMedia } from '@/models/media/hosting';
import { probeMediaSeconds } from '@/models/media/probes';
import { storeTask } from '@/models/tasks/storedTask';
import { resultOrThrow } from '@/models/video/clientResult';
import { GatewayLipSyncClient } from '@/models/video/tasks/gatewayLipSync';
import type { OrderRun } from '@/orders/run';
import { platformHost } from '@/platform/platformHost';
import { persistMediaBytes } from '@/storage/assets/persistMedia';
import { readAddressBlob } from '@/storage/media/assetBytes';
import { askMediaJob } from '@/storage/media/hostJobs';
import { platformMedia } from '@/storage/media/platformMedia';
import { resolveStorageRoot } from '@/storage/storageRoot';
import { findFaces } from '../../koubo/stages/avatar/lipSync';
import { presenterServices } from '../../koubo/stages/avatar/services';
import { kouboServices } from '../../koubo/stages/services';
import { spokenScript } from '../../koubo/stages/voiceStage';
import type { GenerateClip } from '../store/pendingClips';
import { pollAvatarEngineJob, submitAvatarEngineJob } from './engineJob';
import type { LocalFilm } from './lipSyncClip';
import { fitInfiniteTalkPortrait } from './portraitFit';
import { clipOrder, generateSampleClip, type SampleClipDeps } from './sampleClip';
import { readAvatarMedium, uploadAvatarLocalFile } from './uploads';

const lipSyncScope = 'avatar-lipsync';

const localFilm = (path: string): LocalFilm => ({
  path,
  discard: async () => platformMedia().deleteAssetFile?.(path),
});

/** Under a name that no other file has. */
async function saveRemote(url: string): Promise<LocalFilm> {
  const { saveVideo } = platformMedia();
  if (!saveVideo) throw new Error('当前环境不能保存视频');
  const rootPath = await resolveStorageRoot({ ensureDefault: true });
  const filename = `avatar-sample-source-${Date.now()}-${crypto.randomUUID().slice(0, 8)}.mp4`;
  const saved = await saveVideo({ dataUrl: url, filename, rootPath });
  if (!saved.success) throw new Error(saved.error || '保存视频失败');
  return localFilm(saved.path);
}

/** Work on a film that only the desktop's programs can do. */
const filmTools = (): Partial<SampleClipDeps> => ({
  saveRemote,
  loopVideo: async (inputPath, sourceSec, targetSec) =>
    localFilm((await askMediaJob('loopKouboVideo', () => ({ inputPath, sourceSec, targetSec }))).outputPath),
  async trimSegment(videoUrl, endTime) {
    const { outputData } = await askMediaJob('trimVideo', () => ({ videoUrl, startTime: 0, endTime }));
    if (!outputData) throw new Error('裁剪视频没有产出内容');
    return outputData;
  },
  async hostMedia(film) {
    if (typeof film !== 'string')
      return uploadAvatarLocalFile(
        new File([film.slice()], 'avatar-sample.mp4', { type: 'video/mp4' }),
        'video',
      );
    const [url = ''] = await hostReferenceMedia([toAssetUrl(film)], { kind: 'video' });
    return url;
  },
});

/** The balance has changed, also when nobody knows what became of the order. */
const paid = <Result>(order: Promise<Result>): Promise<Result> => order.finally(announceBalanceChange);

/** The kind of order for a clip. Whatever engine makes it, it is a task of the same gateway. */
export const gatewayClip = clipOrder({
  pollTask: (scopedTaskId, access) => pollAvatarEngineJob({ ...access, scopedTaskId }),
  async keepClip(url) {
    // A film that can't be read now can be later, or has another address by then.
    const film = await readAvatarMedium(url, 'video');
    const store = async () => (await persistMediaBytes(await film.arrayBuffer(), 'video', film.type)).url;
    return uploadAvatarLocalFile(film, 'video')
      .catch(store)
      .catch(() => undefined);
  },
  measureVideoDuration: url => probeMediaSeconds(url, 'video'),
});

const gatewayDeps = ({ order }: OrderRun): SampleClipDeps => ({
  ...(platformHost.capabilities.ffmpeg && filmTools()),
  startTts: (text, ttsVoiceId) =>
    order(spokenScript, {
      wish: 'voice',
      async send(payment) {
        await payment.accepted(await kouboServices.orderSpeech(payment, { text, ttsVoiceId }));
        return undefined;
      },
    }),
  measureAudioDuration: url => probeMediaSeconds(url, 'audio'),
  fitInfiniteTalkImage: url =>
    fitInfiniteTalkPortrait(url, {
      readBytes: address => readAddressBlob(address, 'image/png'),
      host: picture =>
        uploadAvatarLocalFile(new File([picture], 'avatar-portrait.jpg', { type: picture.type }), 'image'),
    }),
  submitInfiniteTalk: (payment, { imageUrl, audioUrl, audioSec }) =>
    presenterServices.orderPortrait(payment, imageUrl, audioUrl, audioSec),
  submitDriven: (payment, wanted) => paid(submitAvatarEngineJob({ ...payment, ...wanted })),
  identifyFace: videoUrl =>
    findFaces(order, presenterServices, 'faces', async () => videoUrl, '识别人脸失败：'),
  async createLipSync(payment, wanted) {
    const whole = { soundStartTime: 0, soundInsertTime: 0, soundVolume: 1, originalAudioVolume: 0 };
    const created = await paid(GatewayLipSyncClient.createLipSync({ ...payment, ...wanted, ...whole }));
    return scopeTaskId(lipSyncScope, resultOrThrow(created).task_id);
  },
});

export const generateGatewayClip: GenerateClip = (input, { run, task, onTask }) =>
  generateSampleClip(input, gatewayDeps(run), gatewayClip, {
    run,
    task,
    onTask: ({ taskId, audioSec }) => onTask({ ...storeTask(taskId, run.accountId), audioSec }),
  });
