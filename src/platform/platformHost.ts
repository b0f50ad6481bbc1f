import type { DesktopBridge, HostApi } from '@/common/bridge/api';
import type { FacetMember, FacetName, GroupName } from '@/common/bridge/members';
import type { ResultWith } from '@/common/results';
import { createBrowserHost } from './browserHost';
import type { CloudMediaFacet } from './cloudMedia/facet';
import { createDesktopHost } from './desktopHost';

/** The members of a facet, with the signatures that the host's handler families declare in `HostApi`. */
export type Facet<Name extends FacetName> = {
  [Member in FacetMember<Name> & keyof HostApi]: HostApi[Member];
} & {
  [Group in FacetMember<Name> & GroupName]: NonNullable<DesktopBridge[Group]>;
};

/** What an edition can do at all; fixed for its lifetime. */
export interface PlatformCapabilities {
  /** Local paths, `asset:` addresses served from the disk, the storage root, revealing and exporting files. */
  localFiles: boolean;
  /** Media tools that need the host's companion programs. */
  ffmpeg: boolean;
  /** The title bar's own window buttons. */
  windowControls: boolean;
  /** The agent runtime. */
  qel: boolean;
  clipboardFiles: boolean;
  autoUpdate: boolean;
  payments: boolean;
}

export interface SessionConfig {
  turnstileSiteKey: string | null;
  wechatOAuthWeb: boolean;
}

export type HttpFacet = Facet<'http'>;
export type AuthFacet = Facet<'auth'> & {
  /** Browser edition only. */
  sessionConfig?(): Promise<SessionConfig>;
};
/** How the browser edition lets a medium be played: from the bytes that it holds, or from a signed address. */
export type AssetStream =
  | { kind: 'blob' }
  | { kind: 'remote'; url: string; mimeType: string; expiresAt: number }
  | { kind: 'error'; error: string };

export type MediaFacet = Facet<'media'> & {
  /** Browser edition only, as is the next. */
  readAssetBlob?(url: string): Promise<ResultWith<{ blob: Blob; mimeType?: string }>>;
  resolveAssetStream?(url: string): Promise<AssetStream>;
};
export type ProcessFacet = Facet<'process'>;
export type ShellFacet = Facet<'shell'>;

/** The agent runtime, as far as this host offers it. */
export type QelFacet = Partial<NonNullable<DesktopBridge['qel']>>;

/** The page's single road to everything outside the page. Both editions have this shape. */
export interface PlatformHost {
  readonly kind: 'desktop' | 'web';
  readonly capabilities: PlatformCapabilities;
  readonly http: HttpFacet;
  readonly auth: AuthFacet;
  readonly media: MediaFacet;
  readonly cloudMedia: CloudMediaFacet;
  readonly process: ProcessFacet;
  readonly shell: ShellFacet;
  /** Absent while a desktop host has no agent runtime. */
  readonly qel: QelFacet | undefined;
}

let current: { bridge: DesktopBridge | undefined; host: PlatformHost } | undefined;

/** The facade for the page's bridge object, or for its absence. */
export function getPlatformHost(): PlatformHost {
  const bridge = globalThis.DesktopBridge;
  if (!current || current.bridge !== bridge) {
    current = { bridge, host: bridge ? createDesktopHost(bridge) : createBrowserHost() };
  }
  return current.host;
}

/** The handle that all callers use. Each read goes to the facade that `getPlatformHost` answers at that moment. */
export const platformHost = new Proxy({} as PlatformHost, {
  get: (_, member) => Reflect.get(getPlatformHost(), member),
});

/** Whether the user has a Mac's keys, also in the browser edition. */
export function isMacPlatform(): boolean {
  const { platform } = platformHost.shell;
  return platform === 'web' ? /Mac/.test(globalThis.navigator?.userAgent ?? '') : platform === 'darwin';
}
