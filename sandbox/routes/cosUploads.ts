/*
 * Grants uploads to the public bucket and confirms that they arrived. A client first asks for
 * access to its area, uploads to the object storage, and then reports key and size, which are
 * compared with the stored object.
 */
import type { SandboxContext } from '../context';
import { json } from '../router';
import { succeed } from '../site/access';
import { adminFailure, createAdminAccess } from '../site/adminAccess';
import { publicBucket } from '../storage/grants';

/** Access to the public bucket, in which each user of a key has an area for each kind of media. */
export function addCosUploadRoutes({ router, site, objects, grants }: SandboxContext): void {
  const { signed } = createAdminAccess(site);

  router.on(
    'POST /api/cos/sts',
    signed(request => {
      const { fileType, category = 'uploads' } = request.json<{ fileType: string; category?: string }>();
      // The type becomes the last part of the area's path, so only these three may pass.
      if (!['image', 'video', 'audio'].includes(fileType)) {
        return json({ error: 'INVALID_FILE_TYPE', message: `没有这种文件类型：${fileType}` }, 400);
      }
      // The area is named by the first 8 characters of the signing identity, as in
      // "uploads/1a2b3c4d/image".
      const user = String(request.headers['x-sig-identity']).slice(0, 8);
      return json(grants.grant(publicBucket, `${category}/${user}/${fileType}`, request.origin));
    }),
  );
  router.on(
    'POST /api/cos/upload/report',
    signed(request => {
      const { key, bytes } = request.json<{ key: string; bytes: number }>();
      const stored = objects.get(`${publicBucket}/${key}`);
      // The sizes must match exactly, so a file that was cut short is refused.
      return stored?.bytes.length === bytes
        ? succeed()
        : adminFailure(400, 'OBJECT_MISSING', '没有收到这份文件');
    }),
  );
}
