import type { QuoteRequest } from '../../contract/videoAdapter';
import type { ImageRequest } from '../imageRequest';

const notYet = (): never => {
  throw new Error('not built yet');
};

export async function generateGptImage(_request: ImageRequest): Promise<string> {
  return notYet();
}

/** `n` images of one request. */
export async function generateGptImageBatch(_request: ImageRequest): Promise<string[]> {
  return notYet();
}

/** Priced as one image. */
export function gptImageQuoteRequest(_request: ImageRequest): QuoteRequest {
  return notYet();
}
