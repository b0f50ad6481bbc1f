import type { QuoteRequest } from '../../contract/videoAdapter';
import type { ImageRequest } from '../imageRequest';

/** The model may answer in words. */
export type GeminiImageAnswer = { imageUrl: string } | { textResponse: string };

const notYet = (): never => {
  throw new Error('not built yet');
};

export async function submitGeminiImageRequest(_request: ImageRequest): Promise<GeminiImageAnswer> {
  return notYet();
}

/** The image's address; fails when the model answered in words. */
export async function generateGeminiImage(_request: ImageRequest): Promise<string> {
  return notYet();
}

export function geminiImageQuoteRequest(_request: ImageRequest): QuoteRequest {
  return notYet();
}
