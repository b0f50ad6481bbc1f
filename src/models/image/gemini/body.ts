import type { ModelRequest } from '../../contract/generationParams';
import { ratioOf } from '../../contract/requestFields';

export interface InlinePart {
  inline_data: { mime_type: string; data: string };
}

/** Other models choose the size themselves, and refuse the field. */
const takesImageSize = (model: string) => /3-pro|3\.1-flash|nano-banana-2\.1/.test(model);

type Frame = Pick<ModelRequest, 'aspectRatio' | 'imageSize'>;

/** Tells the model to draw: it would otherwise answer a short prompt with a conversation. */
export function wrapPrompt(prompt: string, { aspectRatio, imageSize }: Frame): string {
  const instructions = [
    'Generate one final image only.',
    'Do not answer with explanation or any text outside the image.',
    'If the prompt is short or abstract, turn it into a concrete visual scene and still output an image.',
    aspectRatio && `Use aspect ratio ${aspectRatio}.`,
    imageSize && `Target image size ${imageSize}.`,
  ];
  return `${instructions.filter(Boolean).join(' ')}\n\nVisual subject: ${prompt.trim()}`;
}

/** The ratio and size as the API spells them; nothing for what the model is to choose. */
export function frameOf({ aspectRatio, imageSize }: Frame): Frame {
  return { aspectRatio: ratioOf(aspectRatio), imageSize: imageSize?.trim().toUpperCase() || undefined };
}

/** `parts` are the references, in their order. A quote needs none. */
export function buildGeminiImageBody(
  request: Pick<ModelRequest, 'model' | 'prompt' | 'temperature'> & Frame,
  parts: readonly InlinePart[] = [],
) {
  const { model, prompt, temperature } = request;
  const frame = frameOf(request);
  const imageConfig = {
    ...(frame.aspectRatio && { aspectRatio: frame.aspectRatio }),
    ...(frame.imageSize && takesImageSize(model) && { imageSize: frame.imageSize }),
  };
  return {
    contents: [
      { role: 'user', parts: [...parts, ...(prompt.trim() ? [{ text: wrapPrompt(prompt, frame) }] : [])] },
    ],
    generationConfig: {
      responseModalities: ['IMAGE', 'TEXT'],
      ...(typeof temperature === 'number' && { temperature }),
      ...(Object.keys(imageConfig).length > 0 && { imageConfig }),
    },
  };
}
