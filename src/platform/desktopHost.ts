import type { DesktopBridge } from '@/common/bridge/api';
import { type FacetName, facetMembers } from '@/common/bridge/members';
import type { CloudMediaApi } from './cloudMedia/cloudMedia';
import { lazyCloudMedia } from './cloudMedia/lazyCloudMedia';
import type { Facet, PlatformHost } from './platformHost';

/** A facet holds what the bridge has of its members; an older host may lack some. */
function pickFacet<Name extends FacetName>(bridge: DesktopBridge, name: Name): Facet<Name> {
  const offered = bridge as Record<string, unknown>;
  const members = facetMembers[name].filter(member => offered[member] !== undefined);
  return Object.fromEntries(members.map(member => [member, offered[member]])) as Facet<Name>;
}

/** The desktop edition: every member is the bridge's member of the same name. */
export function createDesktopHost(bridge: DesktopBridge): PlatformHost {
  return {
    kind: 'desktop',
    capabilities: {
      localFiles: true,
      ffmpeg: true,
      // Other windows, and browser tabs, have the buttons of the system.
      windowControls: bridge.isFrameless === true,
      qel: true,
      clipboardFiles: true,
      autoUpdate: true,
      payments: true,
    },
    http: pickFacet(bridge, 'http'),
    auth: pickFacet(bridge, 'auth'),
    media: pickFacet(bridge, 'media'),
    cloudMedia: lazyCloudMedia(bridge as CloudMediaApi),
    process: pickFacet(bridge, 'process'),
    shell: pickFacet(bridge, 'shell'),
    // The agent's object is replaced while the page runs.
    get qel() {
      return bridge.qel;
    },
  };
}
