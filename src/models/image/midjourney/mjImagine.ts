import type { QuoteRequest } from '../../contract/videoAdapter';
import type { ImageRequest } from '../imageRequest';

const notYet = (): never => {
  throw new Error('not built yet');
};

export const isMjImagineModel = (modelId: string) => modelId === 'mj_imagine';

/** Usually four images: the model makes no fewer. */
export async function generateMjImagineImages(_request: ImageRequest): Promise<string[]> {
  return notYet();
}

export function mjImagineQuoteRequest(_request: ImageRequest): QuoteRequest {
  return notYet();
}
