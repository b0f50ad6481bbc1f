import { readApiConfig } from '@/account/apiConfig';
import { nativeSplitModelId } from '@/generation/catalogue/groups/imageModelLists';
import { buildImageToolQuoteRequest } from '@/generation/prices/quotes/buildQuoteItem';
import { PriceTag } from '@/generation/prices/view/PriceTag';
import { layerSplitModelId, readLayerSplitSize } from '../split/channel';

/**
 * The price with a model that can only paint. It is asked for two pictures of each box: the element, and the picture
 * behind it.
 */
function quoteOfPainting(modelId: string, imageSize: string, boxes: number) {
  const apiProvider = readApiConfig().currentApiProvider;
  const picture = { modelId, apiProvider, imageSize, taskType: 'IMG2IMG', imageCount: 1 } as const;
  return buildImageToolQuoteRequest({ ...picture, runs: 2 * boxes });
}

/** Shows the price of one more split. */
export function SplitPrice({ boxes = 1 }: { boxes?: number }) {
  const modelId = layerSplitModelId() ?? nativeSplitModelId;
  const resolution = readLayerSplitSize();
  const quote = modelId === nativeSplitModelId ? undefined : quoteOfPainting(modelId, resolution, boxes);
  return <PriceTag modelId={modelId} taskType="IMG2IMG" resolution={resolution} quote={quote} />;
}
