import { getParloEndpoint } from '@/account/apiConfig';
import { requireGatewayKey } from '@/account/keys/requireGatewayKey';
import { announceBalanceChange } from '@/account/wallet/balance/credits';
import { toAssetUrl } from '@/common/assetUrl';
import { makerBase } from '@/models/contract/endpoints';
import { scopeTaskId } from '@/models/contract/taskIds';
import { hostReferenceMedia } from '@/models/media/hosting';
import { probeMediaSeconds } from '@/models/media/probes';
import { buildGatewayTtsBody, synthesizeGatewaySpeech } from '@/models/speech/gatewaySpeech';
import { storeTask, taskOwner } from '@/models/tasks/storedTask';
import { InfiniteTalkClient, infiniteTalkEnd, infiniteTalkModel } from '@/models/video/infiniteTalk';
import { GatewayLipSyncClient } from '@/models/video/tasks/gatewayLipSync';
import { platformHost } from '@/platform/platformHost';
import { readAddressBlob } from '@/storage/media/assetBytes';
import { askMediaJob } from '@/storage/media/hostJobs';
import { platformMedia } from '@/storage/media/platformMedia';
import { resolveStorageRoot } from '@/storage/storageRoot';
import type { GenerateClip } from '../store/pendingClips';
import { pollAvatarEngineJob, submitAvatarEngineJob } from './engineJob';
import type { LocalFilm } from './lipSyncClip';
import { fitInfiniteTalkPortrait } from './portraitFit';
import { generateSampleClip, type SampleClipDeps } from './sampleClip';
import { rehostAvatarMedia, uploadAvatarLocalFile } from './uploads';

const voiceModel = 'parlo-minimax-speech-hd';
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

/** What only the desktop's programs can do with a film. */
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

/** Every step pays and asks with this key, whoever is logged in by then. */
function gatewayDeps(apiKey: string): SampleClipDeps {
  const apiEndpoint = getParloEndpoint();
  const call = { apiKey, baseUrl: makerBase(apiEndpoint) };

  /** The balance has changed, also when nobody knows what became of the order. */
  async function paid<Result>(order: Promise<Result>): Promise<Result> {
    return order.finally(announceBalanceChange);
  }

  return {
    ...(platformHost.capabilities.ffmpeg && filmTools()),
    startTts: (text, ttsVoiceId) =>
      paid(
        synthesizeGatewaySpeech({
          ...call,
          body: buildGatewayTtsBody({ model: voiceModel, text, ttsVoiceId }),
        }),
      ),
    measureAudioDuration: url => probeMediaSeconds(url, 'audio'),
    measureVideoDuration: url => probeMediaSeconds(url, 'video'),
    fitInfiniteTalkImage: url =>
      fitInfiniteTalkPortrait(url, {
        readBytes: address => readAddressBlob(address, 'image/png'),
        host: picture =>
          uploadAvatarLocalFile(new File([picture], 'avatar-portrait.jpg', { type: picture.type }), 'image'),
      }),
    submitInfiniteTalk: ({ audioSec, ...spoken }) => {
      const params = { ...spoken, apiModelId: infiniteTalkModel, audioEndTime: infiniteTalkEnd(audioSec) };
      return paid(InfiniteTalkClient.submit({ ...call, params }));
    },
    submitDriven: order => paid(submitAvatarEngineJob({ ...call, ...order })),
    async identifyFace(videoUrl) {
      const found = await paid(GatewayLipSyncClient.identifyFace({ apiKey, apiEndpoint, videoUrl }));
      if (!found.success) throw new Error(found.error);
      const faces = found.faces.map(face => ({ faceId: face.face_id, faceImageUrl: face.face_image }));
      return { sessionId: found.session_id, faces };
    },
    async createLipSync(order) {
      const created = await paid(
        GatewayLipSyncClient.createLipSync({
          ...order,
          ...{ apiKey, apiEndpoint },
          ...{ soundStartTime: 0, soundInsertTime: 0, soundVolume: 1, originalAudioVolume: 0 },
        }),
      );
      if (!created.success) throw new Error(created.error || '提交对口型任务失败');
      return scopeTaskId(lipSyncScope, created.task_id);
    },
    // Whoever makes it: all of them are tasks of the same gateway.
    pollTask: scopedTaskId => pollAvatarEngineJob({ ...call, scopedTaskId }),
    keepClip: url => rehostAvatarMedia(url, 'video'),
  };
}

export const generateGatewayClip: GenerateClip = async (input, { task, onTask }) => {
  const apiKey = requireGatewayKey();
  // They may change while it runs.
  const owner = taskOwner();
  return generateSampleClip(input, gatewayDeps(apiKey), {
    task,
    onTask: ordered => onTask({ ...storeTask(ordered.taskId), ...owner, audioSec: ordered.audioSec }),
  });
};
