import { z } from 'zod';
import type { SandboxContext } from '../context';
import { checkBody } from '../refusal';
import { fingerprint, json } from '../router';
import { requireKey } from '../submissions';

const assetType = z.enum(['Image', 'Video', 'Audio']);
const address = z.url({ protocol: /^https?$/, error: 'is no address that the gateway can fetch' });

const reviewRequest = z.strictObject({ images: z.array(address).min(1), asset_type: assetType });
const assetRequest = z.strictObject({
  provider: z.literal('sd1'),
  channel: z.string().min(1),
  asset_type: assetType,
  asset_url: address,
});

/** Media that the gateway registers for its video models: reviewed material of real persons, and plain assets. */
export function addVideoMaterialRoutes({ router, media }: SandboxContext): void {
  const nameOf = (url: string) => media.register(`asset://asset-${fingerprint(url)}`, url);

  router.on('POST /api/vm/assets/upload/sync', request => {
    requireKey(request);
    const { images } = checkBody(reviewRequest, request.json());
    const items = images.map(url => ({ submit_review_status: 1, asset_url: nameOf(url) }));
    return json({ code: 200, message: 'ok', result: { items } });
  });
  router.on('POST /api/assets', request => {
    requireKey(request);
    const { asset_url: url } = checkBody(assetRequest, request.json());
    return json({ data: { id: nameOf(url).replace('asset://', '') } });
  });
}
