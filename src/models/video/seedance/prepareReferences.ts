import type { ModelRequest } from '../../contract/generationParams';
import { nonEmpty, type ReferenceLists, referencesOf } from '../../contract/requestFields';
import { needsHosting } from '../../media/hosting';
import { atMost, hostReferences } from '../hostReferences';
import { seedancePictures } from '../upstreamModels';
import type { AssetType } from './gatewayAssets';
import { checkRealPersonRequest, fitReviewedFilm } from './realPersonMedia';
import {
  checkReferenceDurations,
  durationLimitsOf,
  type MeasureSeconds,
  measureAll,
  sumOf,
} from './referenceDurations';

const imageLimit = { images: { ...atMost(30), fit: seedancePictures }, videos: {} };
const multimodalLimits = {
  ...imageLimit,
  videos: atMost(200, '视频不能超过200M'),
  audios: atMost(15, '音频不能超过15M'),
};

function withReferences(request: ModelRequest, { images, videos, audios }: ReferenceLists): ModelRequest {
  return {
    ...request,
    referenceImages: nonEmpty(images),
    referenceVideos: nonEmpty(videos),
    referenceAudios: nonEmpty(audios),
  };
}

/** Frames stand alone. What else is connected to such a run is neither tested nor uploaded nor billed. */
export function withoutSpareReferences(request: ModelRequest): ModelRequest {
  if (request.taskType !== 'FIRST_LAST_FRAME') return request;
  const images = referencesOf(request).images.slice(0, 2);
  return withReferences(request, { images, videos: [], audios: [] });
}

/** The request with references that the upstream can read, and with the seconds of source video that it bills. */
export async function prepareSeedanceReferences(
  given: ModelRequest,
  measure?: MeasureSeconds,
): Promise<ModelRequest> {
  const request = withoutSpareReferences(given);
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
  const fitFilm = request.containsFace ? fitReviewedFilm : undefined;
  const hosted = await hostReferences(references, request.onPhase, {
    ...limits,
    videos: { ...limits.videos, fitFilm },
  });
  return withReferences(measured, hosted);
}

/**
 * The request as a gateway takes it. Material that shows a real person is tested first, and registered once it can be
 * read; `register` answers the names that the gateway gives it, in order.
 */
export async function prepareSeedanceRun(
  given: ModelRequest,
  register: (urls: string[], assetType: AssetType) => Promise<string[]>,
): Promise<ModelRequest> {
  if (!given.containsFace) return prepareSeedanceReferences(given);
  await checkRealPersonRequest(withoutSpareReferences(given));
  const request = await prepareSeedanceReferences(given);
  const { images, videos, audios } = referencesOf(request);
  return withReferences(request, {
    images: await register(images, 'Image'),
    videos: await register(videos, 'Video'),
    audios: await register(audios, 'Audio'),
  });
}
