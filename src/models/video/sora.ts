import { productBase } from '../contract/endpoints';
import type { ModelRequest } from '../contract/generationParams';
import { referencesOf } from '../contract/requestFields';
import type { VideoAdapter } from '../contract/videoAdapter';
import { resizeImageDataUrl } from '../media/encodeImage';
import { soraModels } from './upstreamModels';
import { submitVideoForm } from './videoForm';
import { pollOnVideosPath } from './videoPolls';

const scope = 'sora';

/** The basic model takes references of exactly the video's size only. */
async function fitReferences({ model }: ModelRequest, images: string[], size: string): Promise<string[]> {
  const [, width, height] = /^(\d{3,})x(\d{3,})$/.exec(size) ?? [];
  if (model !== 'sora-2' || !width || !height) return images;
  return Promise.all(images.map(image => resizeImageDataUrl(image, Number(width), Number(height))));
}

export const sora: VideoAdapter = {
  modelIds: soraModels,
  taskScopes: [scope],
  async callApi(request) {
    const { model, aspectRatio, duration } = request;
    const { seconds = String(duration || 4), size = aspectRatio === '9:16' ? '720x1280' : '1280x720' } =
      request;
    const images = referencesOf(request).images.slice(0, 3);
    const references = await fitReferences(request, images, size);
    return submitVideoForm(request, scope, { model, seconds, size, references });
  },
  pollResult: pollOnVideosPath([scope], productBase),
};
