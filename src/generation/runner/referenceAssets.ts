import type { NodeMode } from '@/canvas/model/records';
import { isAssetReference } from '@/common/assetUrl';
import { createSingleFlight } from '@/common/async';
import { isGatewayAsset } from '@/models/media/hosting';
import { assetReferenceToDataUrl } from '../results/mediaUrls';

/** The four slots of a node read the same references at the same moment. */
const reads = createSingleFlight<string, string>();

/** The reference images in a form that the routed provider can take. */
export function resolveReferenceAssets(
  images: readonly string[],
  { routedProvider, mode }: { routedProvider: string; mode: NodeMode },
  resolver = assetReferenceToDataUrl,
): Promise<string[]> {
  // The image routes of the maker's gateway host their references themselves.
  const takesFiles = routedProvider === 'parlo' && mode === 'IMAGE';
  async function resolve(image: string) {
    if (takesFiles || !isAssetReference(image) || isGatewayAsset(image)) return image;
    const read = await reads.run(image, () => resolver(image)).catch(() => '');
    if (!read) throw new Error('参考图读取失败：文件可能已被移动或删除，请重新添加参考图后再试');
    return read;
  }
  return Promise.all(images.map(resolve));
}
