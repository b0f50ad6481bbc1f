import { productBase } from '../contract/endpoints';
import type { GenerationParams } from '../contract/generationParams';
import { upstreamName } from '../contract/upstreamName';
import { loadMediaBlob } from '../media/loadMedia';
import { submitVideo } from './submitVideo';

export interface VideoForm {
  model: string;
  seconds: string;
  /** "16x9", or in pixels. */
  size: string;
  references: readonly string[];
}

/** Submits the multipart form of the video API, which carries the references themselves. */
export async function submitVideoForm(
  request: GenerationParams,
  scope: string,
  { model, seconds, size, references }: VideoForm,
): Promise<string> {
  const body = new FormData();
  const fields = { model: upstreamName(model), prompt: request.prompt, seconds, size, watermark: 'false' };
  for (const [name, value] of Object.entries(fields)) body.append(name, value);
  const files = await Promise.all(references.map(loadMediaBlob));
  for (const [index, file] of files.entries()) {
    // What can't be read is left out; the others keep their numbers.
    if (file) body.append('input_reference', file, `reference_${index + 1}.png`);
  }
  return submitVideo(request, { url: `${productBase(request.apiEndpoint)}/v1/videos`, body, scope });
}
