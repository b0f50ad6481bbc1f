import type { ModelRequest } from '../../contract/generationParams';
import { durationWithin, lowerSize, nonEmpty, ratioOf, seedOf } from '../../contract/requestFields';
import { upstreamName } from '../../contract/upstreamName';
import { getModelConfig } from '../../definitions/modelConfigs';
import { parloSeedanceModels, sdSeedanceModels } from '../upstreamModels';
import { buildParloSeedancePrompt } from './bindingPrompt';
import {
  buildParloSeedanceContent,
  buildSeedanceContent,
  type ContentItem,
  hasFrame,
  parloMediaItems,
} from './content';

/** The task bodies of the Seedance models, one for each route. Fields without a value aren't sent. */

export const wholeSeconds = (duration: number | undefined) =>
  Number.isFinite(duration) ? Math.round(duration as number) : undefined;

const soundOf = (audio: ModelRequest['audio']) => (typeof audio === 'boolean' ? audio : undefined);

const sharedSettings = ({ videoSize, audio, seed }: ModelRequest) => ({
  watermark: false,
  resolution: lowerSize(videoSize),
  generate_audio: soundOf(audio),
  seed: seedOf(seed),
});

/** An edited or extended video keeps the ratio of its source. */
const keepsSourceRatio = ({ taskType }: ModelRequest) =>
  taskType === 'VIDEO_EDIT' || taskType === 'VIDEO_EXTEND';

/** The length that a model can make, next to the asked one. */
function offeredSeconds({ model, duration }: ModelRequest): number {
  const { supportedDurations = [15] } = getModelConfig(model) ?? {};
  return durationWithin(duration || undefined, [4, Math.max(...supportedDurations)]);
}

/** -1 keeps the length of the source. */
const gatewayDuration = (request: ModelRequest) =>
  request.taskType === 'VIDEO_EDIT' ? -1 : offeredSeconds(request);

/** For the Ark platform, which knows a model under several names. */
export function buildArkSeedanceBody(request: ModelRequest, upstreamModel: string) {
  const { model, taskType, aspectRatio } = request;
  const isLatest = model === 'volcengine-seedance-2-5';
  const content = buildSeedanceContent(request);
  const hasReferences = content.length > 1 && !hasFrame(content);
  return {
    model: upstreamModel,
    content,
    // Without this field, the model reads some prompts as an edit or an extension, and then refuses the ratio and the
    // length.
    omni_reference_task_type: isLatest && hasReferences ? 'reference' : undefined,
    ...sharedSettings(request),
    ratio: isLatest && taskType === 'FIRST_LAST_FRAME' ? undefined : ratioOf(aspectRatio),
    duration: offeredSeconds(request),
  };
}

/** The body for the gateway's relay of the Ark route. */
export function buildParloSeedanceBody(request: ModelRequest) {
  const { model, aspectRatio } = request;
  const content = buildParloSeedanceContent(request);
  const takesFrameRatio = model === 'parlo-seedance-2-5' && hasFrame(content);
  return {
    model: upstreamName(parloSeedanceModels[model] ?? model),
    content,
    ...sharedSettings(request),
    ratio: keepsSourceRatio(request) ? 'adaptive' : takesFrameRatio ? undefined : ratioOf(aspectRatio),
    duration: gatewayDuration(request),
  };
}

/** Models that take the ratio from their frames on the SD channel, and refuse another. */
const framesWithoutRatio = ['parlo-seedance-2-5-ht'];

function sdRatio(request: ModelRequest, content: readonly ContentItem[]): string | undefined {
  if (keepsSourceRatio(request)) return 'adaptive';
  if (!request.aspectRatio) return undefined;
  if (framesWithoutRatio.includes(request.model) && hasFrame(content)) return undefined;
  return ratioOf(request.aspectRatio) ?? 'adaptive';
}

/** The body for the gateway's SD channel. */
export function buildSdSeedanceBody(request: ModelRequest) {
  const content = parloMediaItems(request);
  return {
    model: upstreamName(sdSeedanceModels[request.model]?.name ?? request.model),
    prompt: buildParloSeedancePrompt(request),
    metadata: {
      content: nonEmpty(content),
      ...sharedSettings(request),
      ratio: sdRatio(request, content),
      duration: gatewayDuration(request),
    },
  };
}

/** For the special-price model of the product's gateway. */
export function buildSeedanceSpecialBody(
  { prompt, videoSize, aspectRatio, audio, duration }: ModelRequest,
  images: readonly string[],
  content: readonly ContentItem[],
) {
  const seconds = wholeSeconds(duration) ?? 0;
  return {
    model: upstreamName('doubao-seedance-2-0-special'),
    prompt,
    images: nonEmpty(images),
    seconds: seconds > 0 ? String(seconds) : undefined,
    metadata: {
      resolution: lowerSize(videoSize),
      ratio: ratioOf(aspectRatio),
      generate_audio: soundOf(audio),
      content: nonEmpty(content),
    },
  };
}
