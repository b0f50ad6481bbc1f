/*
 * Maps a model request to the parameters of a GPT image call: a JSON body for generations, text
 * fields for edits. Both builders spread the same settings, so a change to that mapping reaches
 * both endpoints.
 */
import type { ModelRequest } from '../../contract/generationParams';
import { upstreamName } from '../../contract/upstreamName';

export const gptImageGenerationsPath = '/v1/images/generations';
export const gptImageEditsPath = '/v1/images/edits';

function settingsOf({ model, prompt, size, quality, format, moderation }: ModelRequest) {
  // Lowercasing comes first, so 'JPG' also turns into 'jpeg'; 'PNG' just becomes 'png'.
  const outputFormat = format?.toLowerCase().replace(/^jpg$/, 'jpeg');
  // An empty or missing option adds no key at all.
  return {
    model: upstreamName(model),
    prompt,
    ...(size && { size }),
    ...(quality && { quality: quality.toLowerCase() }),
    ...(outputFormat && { output_format: outputFormat }),
    ...(moderation && { moderation }),
  };
}

export function buildGptImageGenerationBody(request: ModelRequest, count: number) {
  return { ...settingsOf(request), n: count };
}

/** The fields of a form, which are texts. One image is what the form makes without a count. */
export function buildGptImageEditFields(request: ModelRequest, count: number): Record<string, string> {
  return { ...settingsOf(request), ...(count > 1 && { n: String(count) }) };
}
