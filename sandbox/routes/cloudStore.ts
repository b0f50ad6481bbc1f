import { storagePrefixOf } from '@/common/storageCredential';
import type { SandboxContext } from '../server';
import { refuse, succeed } from '../site/access';
import { createAdminAccess } from '../site/adminAccess';
import { privateBucket } from '../storage/grants';

const fileMaxBytes = 200 * 1024 * 1024;

/** An account's cloud media: who may write where, and what is there. The objects lie in the object storage. */
export function addCloudStoreRoutes({ router, site, objects, grants }: SandboxContext): void {
  const { forAccount } = createAdminAccess(site);
  /** Where each medium of an account was to be put, by account and hash. */
  const places = new Map<string, { key: string; ext: string }>();

  router.on(
    'POST /api/storage/sts',
    forAccount(({ id }) =>
      succeed({ ...grants.grant(privateBucket, storagePrefixOf(String(id))), fileMaxBytes }),
    ),
  );

  function findMedium(userId: number, hash: string) {
    const place = places.get(`${userId} ${hash}`);
    return place && objects.has(`${privateBucket}/${place.key}`) ? place : undefined;
  }

  router.on(
    'GET /api/storage/media/keys',
    forAccount(({ id }, { query }) => {
      const found = (query.get('hashes') ?? '').split(',').map(hash => [hash, findMedium(id, hash)] as const);
      return succeed({ items: Object.fromEntries(found.filter(([, medium]) => medium)) });
    }),
  );

  interface Medium {
    hash: string;
    ext: string;
    size: number;
  }
  router.on(
    'POST /api/storage/media/prepare',
    forAccount(({ id }, request) => {
      const { hash, ext, size } = request.json<Medium>();
      if (size > fileMaxBytes) return refuse('文件超过单文件上传上限', 400, { code: 'FILE_TOO_LARGE' });
      const known = findMedium(id, hash);
      const place = known ?? { key: `${storagePrefixOf(String(id))}media/${hash}.${ext}`, ext };
      places.set(`${id} ${hash}`, place);
      return succeed({ registered: known !== undefined, ...place });
    }),
  );
  router.on(
    'POST /api/storage/media/report',
    forAccount(({ id }, request) =>
      findMedium(id, request.json<Medium>().hash)
        ? succeed({ registered: true })
        : refuse('云端没有收到这份文件', 400, { code: 'OBJECT_MISSING' }),
    ),
  );
}
