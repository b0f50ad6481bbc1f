import { createHash } from 'node:crypto';
import { extensionForMimeType } from '@/common/mediaTypes';
import { findMedium, newPlace } from '../cloud/media';
import type { Router, SandboxReply } from '../router';
import { succeed } from '../site/access';
import { adminFailure } from '../site/adminAccess';
import { privateBucket } from '../storage/grants';
import { inSession, type Services } from './sessions';

interface Fetched {
  bytes: Uint8Array;
  type: string;
}

/** Fetches media for the page: only the sandbox's own, and nothing but media, since other answers may hold keys. */
export function addWebMediaRoutes(router: Router, services: Services): void {
  const { address, cloud, objects } = services;

  async function withMedium(given: unknown, use: (medium: Fetched) => SandboxReply): Promise<SandboxReply> {
    const url = URL.canParse(String(given)) && new URL(String(given));
    if (!url || url.origin !== address)
      return adminFailure(403, 'HOST_NOT_ALLOWED', '只能取回练习环境自己的素材');
    const response = await fetch(url);
    const bytes = new Uint8Array(await response.arrayBuffer());
    const type = response.headers.get('content-type') ?? '';
    if (!response.ok) return adminFailure(502, `UPSTREAM_${response.status}`, '素材取回失败');
    const isMedium = /^(image|video|audio|model)\/|^application\/octet-stream/.test(type);
    return isMedium ? use({ bytes, type }) : adminFailure(415, 'NOT_MEDIA', '不是媒体文件');
  }

  router.on(
    'GET /api/media/fetch',
    inSession(services, (_, { headers }) =>
      withMedium(headers['x-media-url'], ({ bytes, type }) => ({
        headers: { 'content-type': type },
        body: bytes,
      })),
    ),
  );

  router.on(
    'POST /api/media/ingest',
    inSession(services, ({ user }, request) =>
      withMedium(request.json().url, medium => {
        const hash = createHash('sha256').update(medium.bytes).digest('hex');
        const place =
          findMedium(services, user.id, hash) ??
          newPlace(user.id, hash, extensionForMimeType(medium.type) ?? 'bin');
        objects.set(`${privateBucket}/${place.key}`, medium);
        cloud.of(user.id).media[hash] = place;
        cloud.save();
        return succeed({ hash, ext: place.ext, size: medium.bytes.length, mime: medium.type });
      }),
    ),
  );
}
