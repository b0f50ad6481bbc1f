import { productBase } from '../contract/endpoints';
import type { ModelRequest } from '../contract/generationParams';
import { upstreamName } from '../contract/upstreamName';
import { loadModelPicture } from '../media/loadMedia';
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
  request: ModelRequest,
  scope: string,
  { model, seconds, size, references }: VideoForm,
): Promise<string> {
  const body = new FormData();
  const fields = { model: upstreamName(model), prompt: request.prompt, seconds, size, watermark: 'false' };
  for (const [name, value] of Object.entries(fields)) body.append(name, value);
  const files = await Promise.all(references.map(loadModelPicture));
  for (const [index, file] of files.entries()) {
    // A film made from words alone would be paid all the same.
    if (!file) throw new Error(`第 ${index + 1} 张参考图读取失败，请重新添加后再试`);
    body.append('input_reference', file, `reference_${index + 1}.png`);
  }
  return submitVideo(request, { url: `${productBase(request.apiEndpoint)}/v1/videos`, body, scope });
}
