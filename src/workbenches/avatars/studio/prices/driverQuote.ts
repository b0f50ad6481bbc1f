import { getParloApiKey } from '@/account/apiConfig';
import type { QuoteItem } from '@/generation/prices/quotes/records';
import { gatewayTaskQuoteRequest } from '@/models/tasks/gatewayTask';
import { buildInfiniteTalkTaskBody, infiniteTalkCategory } from '@/models/video/infiniteTalk';
import type { AvatarDriver } from '../../drivers';

/**
 * The live price of a clip by this driver. Nothing for those that are paid by a length that isn't known yet: the price
 * table says what their second costs.
 */
export function buildDriverQuoteRequest({ id, engine, apiModel }: AvatarDriver): QuoteItem | undefined {
  if (engine !== 'infinitetalk' || !getParloApiKey()) return undefined;
  const body = buildInfiniteTalkTaskBody({
    apiModelId: apiModel,
    imageUrl: 'https://quote.invalid/1.png',
    audioUrl: 'https://quote.invalid/1.mp3',
  });
  return {
    modelId: id,
    request: gatewayTaskQuoteRequest(infiniteTalkCategory, body),
    multiplier: 1,
    unit: '段',
    // The clip's voice is yet to be spoken, so its length is a guess.
    isRough: true,
  };
}
