import type { SandboxContext } from '../context';
import { fingerprint, json, type RouteHandler } from '../router';
import { hasVolcengineSignature } from '../storage/volcengineSignature';

/** The limits of the platform's basic level. */
const mostAssets = 50;
const mostPerMinute = 3;
/** Minutes pass as quickly here as tasks do. */
const minuteOf = (taskSeconds: number) => taskSeconds * 1000;

/** The asset library of the Ark platform: portraits are registered, and usable once they have been reviewed. */
export function addArkAssetRoutes({ router, site, media, taskSeconds }: SandboxContext): void {
  const refuse = (status: number, Code: string, Message: string) =>
    json({ ResponseMetadata: { Error: { Code, Message } } }, status);
  const succeed = (Result: unknown) => json({ ResponseMetadata: {}, Result });

  const actions: Record<string, RouteHandler> = {
    async CreateAsset(request) {
      const { GroupId, URL: address, AssetType } = request.json<Record<string, string | undefined>>();
      if (!GroupId || !AssetType || !address) {
        return refuse(400, 'InvalidParameter', 'GroupId, URL and AssetType are required');
      }
      // An asset that lies elsewhere can't be fetched here, and passes unread.
      if (address.startsWith(`${request.origin}/`) && !(await media.read(media.keepSent(address)))) {
        return refuse(400, 'InvalidParameter.URL', 'The URL can not be downloaded.');
      }
      const assets = Object.values(site.arkAssets);
      if (assets.length >= mostAssets) {
        return refuse(400, 'QuotaExceeded', 'The quota of assets has been exceeded.');
      }
      const isRecent = ({ createdAt = 0 }) => Date.now() - createdAt < minuteOf(taskSeconds);
      if (assets.filter(isRecent).length >= mostPerMinute) {
        return refuse(429, 'FlowLimitExceeded', 'Request was rejected because of flow control.');
      }
      const Id = `asset-${fingerprint(GroupId, address, Date.now()).slice(0, 12)}`;
      site.arkAssets[Id] = { Id, Status: 'Processing', createdAt: Date.now() };
      return succeed({ Id });
    },
    GetAsset(request) {
      const asset = site.arkAssets[String(request.json().Id)];
      if (!asset) return refuse(404, 'NotFound.Asset', 'no such asset');
      const answer = succeed(asset);
      // The review is over by the next time.
      asset.Status = 'Active';
      return answer;
    },
  };

  router.on('POST /', (request, response) => {
    if (!hasVolcengineSignature(request))
      return refuse(401, 'SignatureDoesNotMatch', 'the signature is wrong');
    const act = actions[request.query.get('Action') ?? ''];
    return act ? act(request, response) : refuse(400, 'InvalidAction', 'no such action');
  });
}
