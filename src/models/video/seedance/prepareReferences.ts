import type { GenerationParams } from '../../contract/generationParams';
import { nonEmpty, type ReferenceLists, referencesOf } from '../../contract/requestFields';
import { needsHosting } from '../../media/hosting';
import { atMost, hostReferences } from '../hostReferences';
import {
  checkReferenceDurations,
  durationLimitsOf,
  type MeasureSeconds,
  measureAll,
  sumOf,
} from './referenceDurations';

const imageLimit = { images: atMost(30) };
const multimodalLimits = {
  ...imageLimit,
  videos: atMost(200, '视频不能超过200M'),
  audios: atMost(15, '音频不能超过15M'),
};

export function withReferences(
  request: GenerationParams,
  { images, videos, audios }: ReferenceLists,
): GenerationParams {
  return {
    ...request,
    referenceImages: nonEmpty(images),
    referenceVideos: nonEmpty(videos),
    referenceAudios: nonEmpty(audios),
  };
}

/** Frames stand alone. What else is connected is neither uploaded nor billed. */
function framesOnly(request: GenerationParams): GenerationParams {
  const images = referencesOf(request).images.slice(0, 2);
  return withReferences(request, { images, videos: [], audios: [] });
}

/** The request with references that the upstream can read, and with the seconds of source video that it bills. */
export async function prepareSeedanceReferences(
  given: GenerationParams,
  measure?: MeasureSeconds,
): Promise<GenerationParams> {
  const request = given.taskType === 'FIRST_LAST_FRAME' ? framesOnly(given) : given;
  const references = referencesOf(request);
  const { images, videos, audios } = references;
  const isMultimodal = request.taskType === 'MULTIMODAL' || request.taskType === 'VIDEO_EDIT';

  let inputVideoSeconds: number;
  if (isMultimodal) {
    const limits = durationLimitsOf(request.model);
    inputVideoSeconds = await checkReferenceDurations(videos, 'video', measure, limits);
    await checkReferenceDurations(audios, 'audio', measure, limits);
  } else {
    inputVideoSeconds = sumOf(await measureAll(videos, 'video', measure));
  }

  const measured = inputVideoSeconds > 0 ? { ...request, inputVideoSeconds } : request;
  if (![...images, ...videos, ...audios].some(needsHosting)) return measured;
  const limits = isMultimodal ? multimodalLimits : imageLimit;
  return withReferences(measured, await hostReferences(references, request.onPhase, limits));
}
