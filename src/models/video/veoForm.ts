/*
 * Orders Veo videos by a form and polls for them on the query path. The model's own id serves as
 * the scope of its tasks.
 */
import { productBase } from '../contract/endpoints';
import type { ModelRequest } from '../contract/generationParams';
import { referencesOf } from '../contract/requestFields';
import type { VideoAdapter } from '../contract/videoAdapter';
import { veoFormModels } from './upstreamModels';
import { submitVideoForm } from './videoForm';
import { pollOnQueryPath } from './videoPolls';

const modelIds = Object.keys(veoFormModels);

export function submitVeoForm(request: ModelRequest, scope: string): Promise<string> {
  const { model, videoSize, aspectRatio = '', duration, seconds } = request;
  // The 4K name is used for exactly '4K' and a model in the table. A length of 0 or none gives
  // '8', and ratios other than 9:16 become '16x9'. Pictures after the second are dropped.
  return submitVideoForm(request, scope, {
    model: (videoSize === '4K' && veoFormModels[model]) || model,
    seconds: String(duration || seconds || 8),
    size: ['9:16', '9x16'].includes(aspectRatio) ? '9x16' : '16x9',
    references: referencesOf(request).images.slice(0, 2),
  });
}

/** Veo 3.1 by the form of the video API. */
export const veoForm: VideoAdapter = {
  modelIds,
  taskScopes: modelIds,
  callApi: request => submitVeoForm(request, request.model),
  pollResult: pollOnQueryPath(modelIds, productBase),
};
