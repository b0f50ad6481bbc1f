/*
 * Reads a panorama picture, measures it and puts the outcome into node fields. The address is
 * resolved and read as a blob, and its pixel size decides whether the panorama is ready or needs
 * review. The same fields serve two callers: one lays them over a node that exists, the other
 * completes a new node's empty data with them.
 */
import { createEmptyPanoramaNodeData } from '@/canvas/model/newNodeData';
import { withoutUndefined } from '@/canvas/model/nodeData';
import type { CanvasNodeData } from '@/canvas/model/records';
import { readAddressBlob } from '@/storage/media/assetBytes';
import { toDisplayMediaUrl } from '@/storage/media/displayUrl';
import { type PixelSize, readImageBlobSize } from '@/storage/media/naturalSize';

interface PanoramaOrigin {
  cover?: string;
  sourceNodeId?: string;
  sourceType?: 'image-node' | 'generated';
}

/** Whether a picture is a full sphere, with twice its height as width. The ratio may be slightly off. */
const isEquirectangular = ({ width, height }: PixelSize) => Math.abs(width / height - 2) <= 0.08;

/** The node's fields for a panorama. An unreadable picture is marked in them, and doesn't throw. */
export async function describePanorama(source: string, origin: PanoramaOrigin = {}): Promise<CanvasNodeData> {
  const { cover = source, sourceNodeId, sourceType } = origin;
  const shared = { panoramaSource: source, panoramaCover: cover, sourceNodeId, sourceType };
  try {
    const size = await readImageBlobSize(await readAddressBlob(toDisplayMediaUrl(source), 'image/jpeg'));
    // A picture of 4096 × 2048 has the ratio 2 and fits. One of 1920 × 1080 has about 1.78, which
    // is 0.22 off, so it is stored as ready but at the review stage.
    const fits = isEquirectangular(size);
    return withoutUndefined({
      ...shared,
      panoramaWidth: size.width,
      panoramaHeight: size.height,
      panoramaIsEquirectangular: fits,
      panoramaNeedsReview: !fits,
      panoramaStatus: 'ready',
      panoramaStage: fits ? 'ready' : 'review',
      ...(sourceType === 'generated' && {
        wideImageSource: source,
        wideImageWidth: size.width,
        wideImageHeight: size.height,
      }),
    });
  } catch {
    // The source stays in the fields after a failure too. followPanoramaResults compares it with
    // the node's image, so it doesn't read the same broken picture again and again.
    return withoutUndefined({ ...shared, panoramaStatus: 'invalid', panoramaStage: 'failed' });
  }
}

/**
 * The described fields are spread last, so they win over the empty defaults.
 */
export const createPanoramaNodeData = async (
  source: string,
  origin: PanoramaOrigin,
): Promise<CanvasNodeData> => ({
  ...createEmptyPanoramaNodeData(),
  ...(await describePanorama(source, origin)),
});
