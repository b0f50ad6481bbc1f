import { createLog } from '@/common/log';
import { makerBase } from '../../contract/endpoints';
import type { ModelRequest } from '../../contract/generationParams';
import type { QuoteRequest } from '../../contract/videoAdapter';
import { hostReferenceMedia } from '../../media/hosting';
import { awaitOrder } from '../../tasks/awaitOrder';
import { gatewayTaskQuoteRequest, pollGatewayTaskUrl, submitGatewayTask } from '../../tasks/gatewayTask';
import { referenceImagesOf } from '../imageRequest';
import { buildRunningHubImagePayload, routeRunningHubImage, runningHubImageEndpoint } from './payload';

const log = createLog('RunningHub image');

const hosting = {
  kind: 'image',
  compressImage: true,
  maxBytes: 50 * 1024 * 1024,
  oversizeMessage: '图片不能超过 50M，请压缩后重试',
} as const;

const or = (absent: string, value: unknown) => value ?? absent;

function logRequest(request: ModelRequest, payload: Record<string, unknown>): void {
  const { model, taskType, aspectRatio, imageSize, loraStrength, width, height } = request;
  const asked = { taskType, 原始比例: aspectRatio, imageSize, loraStrength, width, height };
  const fields = Object.entries(asked).map(([name, value]) => `${name}=${or('(空)', value)}`);
  log.info(`model=${model} ${fields.join(' ')}`);
  log.info(`提交 payload width=${or('(未发)', payload.width)} height=${or('(未发)', payload.height)}`);
}

export async function generateRunningHubImage(request: ModelRequest): Promise<string> {
  const base = makerBase(request.apiEndpoint);
  const references = referenceImagesOf(request);
  const route = routeRunningHubImage(request.model, request.taskType, references.length);
  const isEdit = route.category === 'image-to-image';
  const hosted = isEdit ? await hostReferenceMedia(references, { ...hosting, onPhase: request.onPhase }) : [];
  const payload = buildRunningHubImagePayload(request, route, hosted);
  logRequest(request, payload);
  const category = runningHubImageEndpoint(route);
  const taskId = await submitGatewayTask(base, request, category, payload);
  return awaitOrder(request, taskId, 'gateway-image', () =>
    pollGatewayTaskUrl(base, request.apiKey, taskId, 'image', request.onProgress),
  );
}

export function runningHubImageQuoteRequest(request: ModelRequest): QuoteRequest {
  const references = referenceImagesOf(request);
  const route = routeRunningHubImage(request.model, request.taskType, references.length);
  const payload = buildRunningHubImagePayload(request, route, references);
  return gatewayTaskQuoteRequest(runningHubImageEndpoint(route), payload);
}
