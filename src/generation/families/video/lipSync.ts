import type { GenerationParams } from '@/models/contract/generationParams';
import { hostReferenceMedia } from '@/models/media/hosting';
import { probeMediaSeconds } from '@/models/media/probes';
import { awaitOrder } from '@/models/tasks/awaitOrder';
import { resultOrThrow } from '@/models/video/clientResult';
import { atMost } from '@/models/video/hostReferences';
import { faceChoiceOf, LipSyncClient } from '@/models/video/relays/klingLipSync';

const maxAttempts = 300;

type Asking = Pick<GenerationParams, 'apiKey' | 'apiEndpoint'>;

/** Answers the video's address. */
export async function collectLipSync({ apiKey, apiEndpoint, taskId }: Asking & { taskId: string }) {
  const answer = await LipSyncClient.pollLipSyncResult(taskId, apiKey, { apiEndpoint, maxAttempts });
  return resultOrThrow(answer).videoUrl;
}

/** The service takes no sound below two seconds. */
async function measureSound(url = ''): Promise<number> {
  const seconds = await probeMediaSeconds(url, 'audio');
  if (!seconds) throw new Error('没有读到音频时长，请稍后重试或更换音频');
  return Math.max(2000, Math.floor(seconds * 1000));
}

export async function generateKlingLipSync(params: GenerationParams): Promise<string> {
  const { lipSync, referenceAudios = [], apiKey, apiEndpoint, order, debugResultId, onPhase } = params;
  if (!lipSync) throw new Error('请在中控台选中视频和音频，重新识别人脸后再生成对口型视频');
  const soundEndTime = lipSync.soundEndTime ?? (await measureSound(referenceAudios[0]));
  const hosting = { ...atMost(5, '对口型音频不能超过 5MB'), kind: 'audio' as const, onPhase };
  const [sound = ''] = await hostReferenceMedia(referenceAudios.slice(0, 1), hosting);
  const created = await LipSyncClient.createLipSync({
    apiKey,
    apiEndpoint,
    order,
    debugResultId,
    session_id: lipSync.sessionId,
    face_choose: [faceChoiceOf(lipSync.faceId, sound, { ...lipSync, soundEndTime })],
  });
  const { task_id: taskId } = resultOrThrow(created);
  return awaitOrder(params, taskId, 'kling-lip-sync', () => collectLipSync({ apiKey, apiEndpoint, taskId }));
}
