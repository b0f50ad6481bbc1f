import type { SandboxContext } from '../context';
import { fingerprint, json, type SandboxRequest } from '../router';
import { hasVolcengineSignature } from '../storage/volcengineSignature';

/** The asset library of the Ark platform: portraits are registered, and usable once they have been reviewed. */
export function addArkAssetRoutes({ router, site }: SandboxContext): void {
  const refuse = (status: number, Code: string, Message: string) =>
    json({ ResponseMetadata: { Error: { Code, Message } } }, status);
  const succeed = (Result: unknown) => json({ ResponseMetadata: {}, Result });

  const actions: Record<string, (request: SandboxRequest) => ReturnType<typeof json>> = {
    CreateAsset(request) {
      const { GroupId, URL: address, AssetType } = request.json();
      if (!GroupId || !AssetType || !/^https?:/.test(String(address))) {
        return refuse(400, 'InvalidParameter', 'GroupId, URL and AssetType are required');
      }
      const Id = `asset-${fingerprint(GroupId, address, Date.now()).slice(0, 12)}`;
      site.arkAssets[Id] = { Id, Status: 'Processing' };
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

  router.on('POST /', request => {
    if (!hasVolcengineSignature(request))
      return refuse(401, 'SignatureDoesNotMatch', 'the signature is wrong');
    const act = actions[request.query.get('Action') ?? ''];
    return act ? act(request) : refuse(400, 'InvalidAction', 'no such action');
  });
}
