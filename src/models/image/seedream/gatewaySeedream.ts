import type { QuoteRequest } from '../../contract/videoAdapter';
import type { ImageRequest } from '../imageRequest';

const notYet = (): never => {
  throw new Error('not built yet');
};

/** "doubao-seedream-…[o]": the maker's gateway hands these on in the official form. */
export const isGatewaySeedreamModel = (modelId: string) =>
  modelId.startsWith('doubao-seedream-') && modelId.endsWith('[o]');

export async function generateGatewaySeedreamImage(_request: ImageRequest): Promise<string> {
  return notYet();
}

export function gatewaySeedreamQuoteRequest(_request: ImageRequest): QuoteRequest {
  return notYet();
}
