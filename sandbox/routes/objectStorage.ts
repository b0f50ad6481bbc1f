import { LruMap } from '@/common/lruMap';
import { extensionOf, mimeTypeForExtension } from '@/common/mediaTypes';
import { serveBytes } from '../media/shelf';
import type { SandboxReply, SandboxRequest } from '../router';
import type { SandboxContext } from '../server';

interface StoredObject {
  bytes: Uint8Array;
  type: string;
}

/** What the studio has uploaded, by bucket and key. */
export const createObjectStore = () => new LruMap<string, StoredObject>(500);

export type ObjectStore = ReturnType<typeof createObjectStore>;

/** Object storage: `PUT /storage/<bucket>/<key>` stores, the same address serves. Signatures are not looked at. */
export function addObjectStorageRoutes({ router, objects }: SandboxContext): void {
  const nameOf = ({ params }: SandboxRequest) => params.rest ?? '';

  router.on('PUT /storage/*', (request): SandboxReply => {
    const name = nameOf(request);
    const type = request.headers['content-type'] ?? mimeTypeForExtension(extensionOf(name));
    objects.set(name, { bytes: request.body, type: type ?? 'application/octet-stream' });
    return {
      headers: {
        etag: `"${name.length}-${request.body.length}"`,
        location: `${request.origin}${request.path}`,
      },
    };
  });
  router.on('GET /storage/*', request => {
    const object = objects.get(nameOf(request));
    return object ? serveBytes(request, object.bytes, object.type) : { status: 404 };
  });
  router.on('HEAD /storage/*', request => {
    const object = objects.get(nameOf(request));
    if (!object) return { status: 404 };
    return { headers: { 'content-type': object.type, 'content-length': String(object.bytes.length) } };
  });
  router.on('DELETE /storage/*', request => {
    objects.delete(nameOf(request));
    return { status: 204 };
  });
}
