import { type SyntheticEvent, useEffect, useState } from 'react';
import { isAssetReference } from '@/common/assetUrl';
import { platformHost } from '@/platform/platformHost';
import { useDownscaledImage } from '@/storage/media/decoding/useDownscaledImage';
import { resolveAssetDisplayUrl, toDisplayMediaUrl } from '@/storage/media/displayUrl';
import { platformMedia } from '@/storage/media/platformMedia';

export type ImageFault = 'missing' | 'unreadable';

const pixelRatio = () => window.devicePixelRatio || 1;

const screenEdge = () => Math.min(4096, Math.ceil(0.95 * Math.max(innerWidth, innerHeight) * pixelRatio()));

async function faultOf(imageUrl: string): Promise<ImageFault> {
  if (!platformHost.capabilities.localFiles || !isAssetReference(imageUrl)) return 'unreadable';
  const answers = await platformMedia()
    .checkAssetFiles?.([imageUrl])
    .catch(() => undefined);
  return answers?.[0] === false ? 'missing' : 'unreadable';
}

/** The address of the full picture, decoded so that it takes the copy's place without a blank frame. */
async function prepareOriginal(imageUrl: string): Promise<string | undefined> {
  const src = await resolveAssetDisplayUrl(toDisplayMediaUrl(imageUrl)).catch(() => imageUrl);
  if (isAssetReference(src) && !platformHost.capabilities.localFiles) return undefined;
  const image = Object.assign(new Image(), { src });
  await image.decode().catch(() => {});
  // A picture can be too large to be decoded in advance, and still be shown. One that didn't load can't.
  return image.naturalWidth > 0 ? src : undefined;
}

/** A copy of the screen's size at first, and the original once the zoom asks for more. For one picture: key it. */
export function useLightboxImage(imageUrl: string, scale: number) {
  const [maxEdge] = useState(screenEdge);
  const copy = useDownscaledImage(imageUrl, maxEdge);
  const [original, setOriginal] = useState<string>();
  const [loaded, setLoaded] = useState<{ shownWidth: number; naturalWidth: number }>();
  const [fault, setFault] = useState<ImageFault>();

  const isBlurred =
    loaded !== undefined &&
    loaded.naturalWidth < (copy?.sourceWidth ?? 0) &&
    loaded.shownWidth * scale * pixelRatio() > 1.05 * loaded.naturalWidth;
  useEffect(() => {
    if (!isBlurred) return;
    let isCurrent = true;
    void prepareOriginal(imageUrl).then(src => isCurrent && setOriginal(src));
    return () => {
      isCurrent = false;
    };
  }, [isBlurred, imageUrl]);

  return {
    src: original ?? copy?.url,
    isLoaded: loaded !== undefined,
    fault,
    onLoad: ({ currentTarget: { offsetWidth, naturalWidth } }: SyntheticEvent<HTMLImageElement>) =>
      setLoaded({ shownWidth: offsetWidth, naturalWidth }),
    onError: () => void faultOf(imageUrl).then(setFault),
  };
}
