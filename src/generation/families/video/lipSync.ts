import type { GenerationParams } from '@/models/contract/generationParams';
import { hostReferenceMedia } from '@/models/media/hosting';
import { awaitOrder } from '@/models/tasks/awaitOrder';
import { TaskFailedError } from '@/models/tasks/taskFailedError';
import { atMost } from '@/models/video/hostReferences';
import { faceChoiceOf, LipSyncClient } from '@/models/video/relays/klingLipSync';

const maxAttempts = 300;

type Asking = Pick<GenerationParams, 'apiKey' | 'apiEndpoint'>;

/** Answers the video's address. */
export async function collectLipSync({ apiKey, apiEndpoint, taskId }: Asking & { taskId: string }) {
  const result = await LipSyncClient.pollLipSyncResult(taskId, apiKey, { apiEndpoint, maxAttempts });
  if (result.success) return result.videoUrl;
  throw result.taskFailed ? new TaskFailedError(result.error) : new Error(result.error);
}

export async function generateKlingLipSync(params: GenerationParams): Promise<string> {
  const { lipSync, referenceAudios = [], apiKey, apiEndpoint, order, debugResultId, onPhase } = params;
  if (!lipSync) throw new Error('请在中控台选中视频和音频，重新识别人脸后再运行对口型');
  const hosting = { ...atMost(5, '对口型音频不能超过 5MB'), kind: 'audio' as const, onPhase };
  const [sound = ''] = await hostReferenceMedia(referenceAudios.slice(0, 1), hosting);
  const created = await LipSyncClient.createLipSync({
    ...{ apiKey, apiEndpoint, order, debugResultId },
    session_id: lipSync.sessionId,
    face_choose: [faceChoiceOf(lipSync.faceId, sound, lipSync)],
  });
  if (!created.success) throw new Error(created.error);
  const { task_id: taskId } = created;
  return awaitOrder(params, taskId, 'kling-lip-sync', () => collectLipSync({ apiKey, apiEndpoint, taskId }));
}
