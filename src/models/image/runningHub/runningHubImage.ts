import type { QuoteRequest } from '../../contract/videoAdapter';
import type { ImageRequest } from '../imageRequest';

const notYet = (): never => {
  throw new Error('not built yet');
};

/** By the id that the request carries. */
export function isRunningHubImageModel(_modelId: string): boolean {
  return notYet();
}

export async function generateRunningHubImage(_request: ImageRequest): Promise<string> {
  return notYet();
}

export function runningHubImageQuoteRequest(_request: ImageRequest): QuoteRequest {
  return notYet();
}
