import { makerBase } from '@/models/contract/endpoints';
import type { GenerationParams } from '@/models/contract/generationParams';
import { isVoiceCloneModel, orderGatewaySpeech } from '@/models/speech/gatewaySpeech';
import { awaitOrder } from '@/models/tasks/awaitOrder';
import { pollGatewayTask } from '@/models/tasks/gatewayTask';
import type { AudioResult } from '../../records';
import { pick } from '../pick';

type Asking = Pick<GenerationParams, 'model' | 'prompt' | 'apiKey' | 'apiEndpoint' | 'onProgress'>;

export function speechLabels({ model, prompt }: Pick<Asking, 'model' | 'prompt'>) {
  const kind = isVoiceCloneModel(model) ? '声音克隆' : '语音合成';
  return {
    kind: 'music',
    simulatedPrompt: prompt,
    title: `${kind} ${[...prompt].slice(0, 12).join('')}`.trim(),
  } as const;
}

/** Waits for a sound task of the maker's gateway, which may bring several sounds. */
export async function collectGatewaySound(asking: Asking, taskId: string): Promise<AudioResult> {
  const { apiKey, apiEndpoint, onProgress } = asking;
  const task = await pollGatewayTask(makerBase(apiEndpoint), apiKey, taskId, 'audio', onProgress);
  const audioUrl = task.resultUrl;
  if (!audioUrl) throw new Error('任务已成功，但未返回媒体 URL');
  const others = (task.results ?? []).flatMap(({ url }) => (url && url !== audioUrl ? [url] : []));
  return { ...speechLabels(asking), audioUrl, ...(others.length > 0 && { otherAudioUrls: others }) };
}

export async function speakOnGateway(
  params: GenerationParams,
  body: Record<string, unknown>,
): Promise<AudioResult> {
  const call = {
    baseUrl: makerBase(params.apiEndpoint),
    ...pick(params, 'apiKey', 'order', 'debugResultId'),
  };
  const taskId = await orderGatewaySpeech({ ...call, body });
  return awaitOrder(params, taskId, 'gateway-audio', () => collectGatewaySound(params, taskId));
}
