import type { ResultWith } from '@/common/results';
import { type MediaFacet, platformHost } from '@/platform/platformHost';

/** How the browser edition lets a medium be played: from the bytes that it holds, or from a signed address. */
export type AssetStream =
  | { kind: 'blob' }
  | { kind: 'remote'; url: string; mimeType: string; expiresAt: number }
  | { kind: 'error'; error: string };

/** An older host may lack members; the last two are the browser edition's own. */
type PlatformMedia = Partial<MediaFacet> & {
  readAssetBlob?(url: string): Promise<ResultWith<{ blob: Blob; mimeType?: string }>>;
  resolveAssetStream?(url: string): Promise<AssetStream>;
};

/** Everything that the host, or the browser edition's back end, does with files: media, projects, the storage root. */
export const platformMedia = (): PlatformMedia => platformHost.media;
