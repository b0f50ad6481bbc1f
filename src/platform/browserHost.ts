import { type FacetName, facetMembers, memberKind } from '@/common/bridge/members';
import type { Facet, PlatformHost } from './platformHost';
import { unsupportedResult } from './unsupported';

/** Members that never fire and those that answer that the feature is missing; the rest comes in `own`. */
function substitutes<Name extends FacetName>(name: Name, own: Record<string, unknown> = {}): Facet<Name> {
  const members = facetMembers[name].map(member => {
    if (member in own) return [member, own[member]];
    if (memberKind(member) === 'subscription') return [member, () => () => {}];
    return [member, async () => unsupportedResult(`web.${member}`)];
  });
  return Object.fromEntries(members) as Facet<Name>;
}

/** The browser edition: no host, a web back end on the page's own origin. */
export function createBrowserHost(): PlatformHost {
  return {
    kind: 'web',
    capabilities: {
      localFiles: false,
      ffmpeg: false,
      windowControls: false,
      qel: false,
      clipboardFiles: false,
      autoUpdate: false,
      payments: true,
    },
    http: substitutes('http'),
    auth: substitutes('auth'),
    media: substitutes('media'),
    process: substitutes('process'),
    shell: substitutes('shell', { platform: 'web' }),
    qel: {},
  };
}
