import type { GenerationParams } from '@/models/contract/generationParams';
import { hostReferenceMedia } from '@/models/media/hosting';
import { atMost } from '@/models/video/hostReferences';
import { faceChoiceOf, LipSyncClient } from '@/models/video/relays/klingLipSync';

/** Ten minutes: the task is paid for, and nothing can ask for it later. */
const maxAttempts = 300;

export async function generateKlingLipSync(params: GenerationParams): Promise<string> {
  const { lipSync, referenceAudios = [], apiKey, apiEndpoint, debugResultId, onPhase } = params;
  if (!lipSync) throw new Error('请在中控台选中视频和音频，重新识别人脸后再运行对口型');
  const hosting = { ...atMost(5, '对口型音频不能超过 5MB'), kind: 'audio' as const, onPhase };
  const [sound = ''] = await hostReferenceMedia(referenceAudios.slice(0, 1), hosting);
  const created = await LipSyncClient.createLipSync({
    ...{ apiKey, apiEndpoint, debugResultId },
    session_id: lipSync.sessionId,
    face_choose: [faceChoiceOf(lipSync.faceId, sound, lipSync)],
  });
  if (!created.success) throw new Error(created.error);
  const { resultId = '', model, taskType, onTaskStart } = params;
  onTaskStart?.(resultId, created.task_id, { pollType: 'tavrel-video', taskType, model, apiEndpoint });
  const result = await LipSyncClient.pollLipSyncResult(created.task_id, apiKey, { apiEndpoint, maxAttempts });
  if (!result.success) throw new Error(result.error);
  return result.videoUrl;
}
