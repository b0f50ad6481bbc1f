/*
 * Hands out write access to an account's own folder and keeps track of where each medium lies, by
 * its hash. A device gets a grant from sts, asks prepare for the place of a file, uploads it to
 * the object storage, and then reports it. All lookups go through findMedium, so media/keys,
 * prepare and report agree on what is there.
 */
import { storagePrefixOf } from '@/common/storageCredential';
import { findMedium, newPlace } from '../cloud/media';
import type { SandboxContext } from '../context';
import { refuse, succeed } from '../site/access';
import { createAdminAccess } from '../site/adminAccess';
import { privateBucket } from '../storage/grants';

const fileMaxBytes = 200 * 1024 * 1024;

/** An account's cloud media: who may write where, and what is there. The objects lie in the object storage. */
export function addCloudStoreRoutes(context: SandboxContext): void {
  const { router, site, cloud, grants } = context;
  const { forAccount } = createAdminAccess(site);

  router.on(
    'POST /api/storage/sts',
    forAccount(({ id }, { origin }) =>
      succeed({ ...grants.grant(privateBucket, storagePrefixOf(String(id)), origin), fileMaxBytes }),
    ),
  );

  router.on(
    'GET /api/storage/media/keys',
    forAccount(({ id }, { query }) => {
      // Hashes that aren't found are left out of the answer, so the device sees what it lacks by
      // their absence.
      const found = (query.get('hashes') ?? '')
        .split(',')
        .map(hash => [hash, findMedium(context, id, hash)] as const);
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
      // The hash becomes a key of the account's media and goes into the new place, so its form is
      // checked first.
      if (!/^[a-f0-9]{64}$/.test(hash)) return refuse('hash 格式不正确', 400, { code: 'INVALID_PARAMS' });
      if (size > fileMaxBytes) return refuse('文件超过单文件上传上限', 400, { code: 'FILE_TOO_LARGE' });
      const known = findMedium(context, id, hash);
      const place = known ?? newPlace(id, hash, ext);
      // Recorded before the upload; "registered" tells the device whether the medium was already
      // found and needs no upload.
      cloud.of(id).media[hash] = place;
      cloud.save();
      return succeed({ registered: known !== undefined, ...place });
    }),
  );
  router.on(
    'POST /api/storage/media/report',
    forAccount(({ id }, request) =>
      findMedium(context, id, request.json<Medium>().hash)
        ? succeed({ registered: true })
        : refuse('云端没有收到这份文件', 400, { code: 'OBJECT_MISSING' }),
    ),
  );
}
