import type { OnPhase } from '@/models/contract/generationParams';
import { scopeTaskId, stripTaskScope } from '@/models/contract/taskIds';
import { upstreamName } from '@/models/contract/upstreamName';
import { hostReferenceMedia } from '@/models/media/hosting';
import { pollGatewayTaskUrl, submitGatewayTask } from '@/models/tasks/gatewayTask';
import type { Payment } from '@/models/transport/gateway';
import type { AvatarDriver } from '../drivers';

interface GatewayCall {
  baseUrl: string;
  apiKey: string;
}

interface EngineJob extends GatewayCall, Payment {
  driver: AvatarDriver;
  imageUrl: string;
  audioUrl: string;
  audioSec: number;
  motion: string;
  resolution?: string;
  onPhase?: OnPhase;
}

/** Each engine's prefix before the ids of its tasks. */
const scopes = { kling: 'avatar-kling', seedance: 'avatar-seedance' };

/** The gateway bills this engine by the length of the sound, which it is told. */
const audioSecondsHeader = (audioSec: number) => ({ 'X-Input-Audio-Seconds': String(audioSec) });

/** Has an engine make a portrait speak. Answers the task's id with its scope. */
export async function submitAvatarEngineJob({
  baseUrl,
  driver,
  imageUrl,
  audioUrl,
  audioSec,
  motion,
  resolution,
  onPhase,
  ...payment
}: EngineJob): Promise<string> {
  const { engine, label, apiModel } = driver;
  if (engine === 'infinitetalk') throw new Error(`「${label}」不走这条提交路径。`);
  if (!Object.hasOwn(scopes, engine)) throw new Error(`未知的驱动：${engine}`);
  const [image_url] = await hostReferenceMedia([imageUrl], { kind: 'image', onPhase });
  const [audio_url] = await hostReferenceMedia([audioUrl], { kind: 'audio', onPhase });
  const spoken = { model: upstreamName(apiModel), image_url, audio_url };
  const taskId =
    engine === 'kling'
      ? await submitGatewayTask(
          baseUrl,
          payment,
          'digital-human',
          { ...spoken, prompt: motion },
          audioSecondsHeader(audioSec),
        )
      : await submitGatewayTask(baseUrl, payment, 'app', {
          ...spoken,
          ...(motion && { prompt: motion }),
          duration: Math.ceil(audioSec),
          ...(resolution && { resolution }),
        });
  return scopeTaskId(scopes[engine], taskId);
}

/** Answers the film's address. All engines are tasks of the same gateway. */
export const pollAvatarEngineJob = ({
  baseUrl,
  apiKey,
  scopedTaskId,
}: GatewayCall & { scopedTaskId: string }): Promise<string> =>
  pollGatewayTaskUrl(baseUrl, apiKey, stripTaskScope(scopedTaskId), 'video');
