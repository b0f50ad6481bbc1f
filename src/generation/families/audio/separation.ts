import { isWebAddress } from '@/common/webAddress';
import { makerBase } from '@/models/contract/endpoints';
import type { GenerationParams } from '@/models/contract/generationParams';
import { upstreamName } from '@/models/contract/upstreamName';
import { hostReferenceMedia } from '@/models/media/hosting';
import { probeMediaSeconds } from '@/models/media/probes';
import { awaitOrder } from '@/models/tasks/awaitOrder';
import { gatewayTaskQuoteRequest, pollGatewayTask, submitGatewayTask } from '@/models/tasks/gatewayTask';
import type { AudioResult } from '../../records';

export const separationModel = 'parlo-vocal-separation';

export const isSeparationModel = (modelId: string): boolean => modelId === separationModel;

/** The names of the two sounds of a separated film, in the gateway's order. */
export const separatedParts = ['人声', '伴奏'] as const;

const category = 'video-to-audio';

/** The request of a separation, which is paid for by the second. */
const separationBody = (videoUrl: string, seconds: number | undefined) => ({
  model: upstreamName('vocal-separation'),
  video_url: videoUrl,
  ...(seconds && { duration: Math.ceil(seconds) }),
});

/** Asks for a separation's price. The film isn't uploaded for that: the price depends on its length alone. */
export const separationQuote = (seconds: number) =>
  gatewayTaskQuoteRequest(category, separationBody('https://quote.invalid/1.mp4', seconds));

type Asking = Pick<GenerationParams, 'apiKey' | 'apiEndpoint' | 'onProgress'>;

/** Waits for the sounds of a film. The first is the voice. */
export async function collectSeparatedSounds(
  { apiKey, apiEndpoint, onProgress }: Asking,
  taskId: string,
): Promise<AudioResult> {
  const task = await pollGatewayTask(makerBase(apiEndpoint), apiKey, taskId, 'audio', onProgress);
  const listed = (task.results ?? []).flatMap(({ url }) => (url && isWebAddress(url) ? [url] : []));
  const [audioUrl, ...others] = listed.length > 0 ? listed : [task.resultUrl];
  if (!audioUrl) throw new Error('任务已成功，但未返回音频 URL');
  const [title] = separatedParts;
  return {
    kind: 'music',
    simulatedPrompt: title,
    title,
    audioUrl,
    ...(others.length > 0 && { otherAudioUrls: others.flatMap(url => url ?? []) }),
  };
}

/** Parts the sound of a film into voice and music. */
export async function separateSound(params: GenerationParams): Promise<AudioResult> {
  const { apiEndpoint, onPhase } = params;
  const film = params.audioSourceUrls?.find(Boolean);
  if (!film) throw new Error('人声分离需要 1 个源视频');
  const [[hosted = ''], seconds] = await Promise.all([
    hostReferenceMedia([film], { kind: 'video', onPhase }),
    probeMediaSeconds(film, 'video'),
  ]);
  const body = separationBody(hosted, seconds);
  const base = makerBase(apiEndpoint);
  const taskId = await submitGatewayTask(base, params, category, body);
  return awaitOrder(params, taskId, 'gateway-audio', () => collectSeparatedSounds(params, taskId));
}
