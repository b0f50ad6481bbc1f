/*
 * Submits Veo videos to the gateway's create path and polls them on its query path. callApi has
 * the images hosted first and passes on a copy of the request that carries the hosted ones, from
 * which the body is built. One list of ids serves as models, task scopes and poll scopes.
 */
import { productBase } from '../contract/endpoints';
import type { ModelRequest } from '../contract/generationParams';
import { nonEmpty, referencesOf } from '../contract/requestFields';
import { upstreamName } from '../contract/upstreamName';
import type { VideoAdapter } from '../contract/videoAdapter';
import { hostReferences } from './hostReferences';
import { submitVideo } from './submitVideo';
import { veoUnifiedModels } from './upstreamModels';
import { pollOnQueryPath } from './videoPolls';

const modelIds = Object.keys(veoUnifiedModels);
const maxImages = 3;

/**
 * The table's name is used for 4K alone; another size, or a model without an entry, goes out under
 * its own id. An empty ratio becomes 16:9.
 */
export function buildVeoUnifiedBody(request: ModelRequest, imageCount: number) {
  const { model, prompt, videoSize, aspectRatio } = request;
  return {
    model: upstreamName((videoSize === '4K' && veoUnifiedModels[model]) || model),
    prompt,
    enhance_prompt: true,
    enable_upsample: true,
    aspect_ratio: aspectRatio || '16:9',
    images: nonEmpty(referencesOf(request).images, imageCount),
  };
}

export function submitVeoUnifiedVideo(request: ModelRequest, imageCount: number): Promise<string> {
  return submitVideo(request, {
    url: `${productBase(request.apiEndpoint)}/v1/video/create`,
    body: buildVeoUnifiedBody(request, imageCount),
    scope: request.model,
  });
}

/** Veo 3.1 by the request form that it shares with other models. */
export const veoUnified: VideoAdapter = {
  modelIds,
  taskScopes: modelIds,
  async callApi(request) {
    // Cut before hosting, so that a fourth image isn't hosted for nothing.
    const references = { images: referencesOf(request).images.slice(0, maxImages), videos: [], audios: [] };
    const { images } = await hostReferences(references, request.onPhase);
    return submitVeoUnifiedVideo({ ...request, referenceImages: images }, maxImages);
  },
  pollResult: pollOnQueryPath(modelIds, productBase),
};
