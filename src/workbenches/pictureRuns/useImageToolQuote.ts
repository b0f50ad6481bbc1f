import { useEffect, useMemo, useState } from 'react';
import { useApiConfigStore } from '@/account/apiConfig';
import {
  buildImageToolQuoteRequest,
  type ImageToolQuoteInput,
} from '@/generation/prices/quotes/buildQuoteItem';
import type { QuoteItem } from '@/generation/prices/quotes/records';
import { measureNodeImage } from '@/generation/results/mediaUrls';
import type { PixelSize } from '@/storage/media/naturalSize';
import type { FractionRect } from '@/storage/media/pixels/geometry';
import { outputRatio } from './outputRatio';

interface QuotedRun extends Pick<ImageToolQuoteInput, 'modelId' | 'imageSize' | 'imageCount' | 'runs'> {
  /** The picture that the run will change, or a copy with the same ratio. */
  image: string | undefined;
  /** Whether the picture is still being prepared. */
  isPending?: boolean;
  outputCrop?: FractionRect;
}

/** The price of a run of an image tool: `quote` and `quoteHold` of a `PriceTag`. */
export function useImageToolQuote({
  image,
  isPending = false,
  outputCrop,
  modelId,
  imageSize = '1K',
  imageCount,
  runs,
}: QuotedRun): { quote: QuoteItem | undefined; quoteHold: boolean } {
  const apiProvider = useApiConfigStore(config => config.currentApiProvider);
  const [measured, setMeasured] = useState<{ image: string; size?: PixelSize }>();
  useEffect(() => {
    if (!image) return;
    let isCurrent = true;
    const note = (size?: PixelSize) => isCurrent && setMeasured({ image, size });
    measureNodeImage(image).then(note, () => note());
    return () => {
      isCurrent = false;
    };
  }, [image]);

  const isMeasured = image !== undefined && measured?.image === image;
  const size = isMeasured ? measured.size : undefined;
  const quoteHold = Boolean(modelId) && (image ? !isMeasured : isPending);
  const aspectRatio = modelId && size ? outputRatio(modelId, size, outputCrop) : '1:1';
  const quote = useMemo(
    () =>
      size || quoteHold
        ? buildImageToolQuoteRequest({
            modelId,
            apiProvider,
            taskType: 'IMG2IMG',
            imageSize,
            aspectRatio,
            imageCount,
            runs,
          })
        : undefined,
    [size, quoteHold, modelId, apiProvider, imageSize, aspectRatio, imageCount, runs],
  );
  return { quote, quoteHold };
}
