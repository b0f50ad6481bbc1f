import { errorExcerpt, errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import type { OnPhase } from '../../contract/generationParams';
import { firstText, valueAt } from '../../tasks/readFields';
import { statusOf } from '../../transport/errors';
import { gatewayPost } from '../../transport/gateway';

/** Media that the gateway registers under a name of its own, in place of which an upstream takes that name. */

export type AssetType = 'Image' | 'Video' | 'Audio';

const reviewLog = createLog('真人素材§4.8');
const assetLog = createLog('SD素材');

/** The first line of a failure without its status, which stands elsewhere. */
function reasonOf(error: unknown, whenEmpty?: string): string {
  const [line = ''] = errorMessage(error, '未知错误').split('\n');
  return line.replace(/^HTTP \d+:?/, '').trim() || (whenEmpty ?? line);
}

const logged = (error: unknown) => ({
  status: statusOf(error),
  message: errorExcerpt(error, 500),
});

/** The address that a medium has got from the review. */
function reviewedUrl(item: unknown): string {
  if (valueAt(item, 'submit_review_status') === 0) {
    const reason = firstText(item, ['error_message', 'error_code']) ?? '上游未说明原因';
    throw new Error(`真人素材送审未通过：${reason}`);
  }
  const url = firstText(item, ['asset_url']);
  if (!url) throw new Error('真人素材上传未返回 asset_url');
  return url;
}

/** Has material that shows a real person reviewed, and answers the names that the upstream takes for it, in order. */
export async function uploadRealPersonAssets(
  base: string,
  key: string,
  urls: readonly string[],
  assetType: AssetType = 'Image',
  transport = gatewayPost,
  onPhase?: OnPhase,
): Promise<string[]> {
  onPhase?.({ kind: 'review' });
  let reply: unknown;
  try {
    const body = { images: urls, asset_type: assetType };
    reply = await transport(`${base}/api/vm/assets/upload/sync`, key, body, { stage: 'upload' });
  } catch (error) {
    reviewLog.warn('上传失败', { ...logged(error), assetType, count: urls.length });
    const status = statusOf(error);
    const place = status === undefined ? '' : `（HTTP ${status}）`;
    const reason = reasonOf(error, '上游未返回错误原因');
    throw new Error(`真人素材上传失败${place}：${reason}`, { cause: error });
  }
  const code = valueAt(reply, 'code');
  if (typeof code === 'number' && code !== 200) {
    const message = firstText(reply, ['message'])?.trim() || `上游返回 code=${code}`;
    throw new Error(`真人素材送审未通过：${message}`);
  }
  const items = valueAt(reply, 'result.items');
  if (!Array.isArray(items) || items.length < urls.length) throw new Error('真人素材上传未返回素材');
  return items.map(reviewedUrl);
}

/** Registers media with the SD channel one by one, and answers their names in order. */
export async function createSdAssets(
  base: string,
  key: string,
  urls: readonly string[],
  {
    assetType = 'Image',
    channel = 'YD_SD',
    transport = gatewayPost,
  }: { assetType?: AssetType; channel?: string; transport?: typeof gatewayPost } = {},
): Promise<string[]> {
  const assets: string[] = [];
  for (const url of urls) {
    let reply: unknown;
    try {
      const body = { provider: 'sd1', channel, asset_type: assetType, asset_url: url };
      reply = await transport(`${base}/api/assets`, key, body, { stage: 'upload' });
    } catch (error) {
      assetLog.warn('创建失败', { ...logged(error), assetType, channel });
      throw new Error(`创建素材失败：${reasonOf(error)}`, { cause: error });
    }
    const asset = firstText(reply, [
      'data.asset_url',
      'data.asset_id',
      'data.id',
      'asset_url',
      'asset_id',
      'id',
    ]);
    if (!asset) throw new Error('创建素材失败：网关未返回素材');
    assets.push(asset.includes('://') ? asset : `asset://${asset}`);
  }
  return assets;
}

/** The list with every medium registered that isn't yet. */
export async function replaceWithGatewayAssets(
  base: string,
  key: string,
  urls: readonly string[],
  {
    assetType,
    channel,
    creator = createSdAssets,
  }: { assetType?: AssetType; channel?: string; creator?: typeof createSdAssets } = {},
): Promise<string[]> {
  const isRegistered = (url: string) => url.startsWith('asset://');
  const missing = urls.filter(url => !isRegistered(url));
  const created = missing.length > 0 ? await creator(base, key, missing, { assetType, channel }) : [];
  if (created.length !== missing.length) {
    throw new Error(`创建素材返回数量不匹配：期望 ${missing.length} 个，实际 ${created.length} 个`);
  }
  return urls.map(url => (isRegistered(url) ? url : (created.shift() as string)));
}
