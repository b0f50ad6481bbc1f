/*
 * Keeps uploaded files in `objects`, under the whole path after `/storage/`, bucket included. The
 * four methods are registered through the local `on`, which checks the `authorization` header
 * first and then asks `faultOf` about the bucket; a handler runs only when neither has refused.
 * Handlers therefore do no checks of access themselves, and a new one should be added through `on`
 * as well.
 */
import { extensionOf, mimeTypeForExtension } from '@/common/mediaTypes';
import type { SandboxContext } from '../context';
import { serveBytes } from '../media/shelf';
import { json, type RouteHandler, type SandboxRequest } from '../router';
import { privateBucket, publicBucket } from '../storage/grants';
import { hasVolcengineSignature } from '../storage/volcengineSignature';

/**
 * Object storage: `PUT /storage/<bucket>/<key>` stores, the same address serves. The back end's own buckets take only
 * what a credential of theirs has signed; any other bucket is open, so that a test can put a file somewhere.
 */
export function addObjectStorageRoutes({ router, objects, grants }: SandboxContext): void {
  const nameOf = ({ params }: SandboxRequest) => params.rest ?? '';

  function faultOf(request: SandboxRequest): string | undefined {
    // The bucket ends at the first slash: `films/a/b.png` gives `films` and `a/b.png`. A name
    // without a slash doesn't match and leaves both empty.
    const [, bucket = '', key = ''] = /^([^/]*)\/(.*)$/s.exec(nameOf(request)) ?? [];
    const isReading = request.method === 'GET' || request.method === 'HEAD';
    // The private bucket needs a grant for reading too, the public one only for PUT and DELETE.
    if (bucket === privateBucket || (bucket === publicBucket && !isReading)) {
      return grants.faultOf(request, bucket, key);
    }
    return undefined;
  }

  /** In the way of each storage service: COS signs the address, TOS the headers. */
  const on = (route: string, handler: RouteHandler) =>
    router.on(route, (request, response) => {
      // A request without the header isn't refused here, since its grant may be in the address;
      // one with a good signature still has to pass `faultOf`.
      if (request.headers.authorization && !hasVolcengineSignature(request)) {
        const refusal = {
          Code: 'SignatureDoesNotMatch',
          Message: 'the signature is wrong',
          RequestId: 'practice',
        };
        return json(refusal, 403, { 'x-tos-request-id': refusal.RequestId });
      }
      const fault = faultOf(request);
      if (!fault) return handler(request, response);
      const body = `<Error><Code>AccessDenied</Code><Message>${fault}</Message></Error>`;
      return { status: 403, headers: { 'content-type': 'application/xml' }, body };
    });

  on('PUT /storage/*', request => {
    const name = nameOf(request);
    // The type that the sender declares wins over the one that the extension suggests.
    const type = request.headers['content-type'] ?? mimeTypeForExtension(extensionOf(name));
    objects.set(name, { bytes: request.body, type: type ?? 'application/octet-stream' });
    // The tag is made of two lengths, not of a digest: ten bytes stored as `a/b.png` get `"7-10"`.
    return {
      headers: {
        etag: `"${name.length}-${request.body.length}"`,
        location: `${request.origin}${request.path}`,
      },
    };
  });
  on('GET /storage/*', request => {
    const object = objects.get(nameOf(request));
    return object ? serveBytes(request, object.bytes, object.type) : { status: 404 };
  });
  // Gives the length of the stored bytes without sending them.
  on('HEAD /storage/*', request => {
    const object = objects.get(nameOf(request));
    if (!object) return { status: 404 };
    return { headers: { 'content-type': object.type, 'content-length': String(object.bytes.length) } };
  });
  // Answers 204 whether or not something was stored there.
  on('DELETE /storage/*', request => {
    objects.delete(nameOf(request));
    return { status: 204 };
  });
}
