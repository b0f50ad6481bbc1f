import type { GenerationParams } from '@/models/contract/generationParams';
import { hostReferenceMedia } from '@/models/media/hosting';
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

export async function generateKlingLipSync(params: GenerationParams): Promise<string> {
  const { lipSync, referenceAudios = [], apiKey, apiEndpoint, order, debugResultId, onPhase } = params;
  if (!lipSync) throw new Error('请在中控台选中视频和音频，重新识别人脸后再生成对口型视频');
  const hosting = { ...atMost(5, '对口型音频不能超过 5MB'), kind: 'audio' as const, onPhase };
  const [sound = ''] = await hostReferenceMedia(referenceAudios.slice(0, 1), hosting);
  const created = await LipSyncClient.createLipSync({
    apiKey,
    apiEndpoint,
    order,
    debugResultId,
    session_id: lipSync.sessionId,
    face_choose: [faceChoiceOf(lipSync.faceId, sound, lipSync)],
  });
  const { task_id: taskId } = resultOrThrow(created);
  return awaitOrder(params, taskId, 'kling-lip-sync', () => collectLipSync({ apiKey, apiEndpoint, taskId }));
}
