import { facetMembers } from '@/common/bridge/members';
import type { PlatformHost } from '../platformHost';
import { unsupportedResult } from '../unsupported';

type WebFacets = Pick<PlatformHost, 'http' | 'auth' | 'media' | 'cloudMedia'>;
type Members = Record<string, (...args: unknown[]) => unknown>;

const neverFires = () => () => {};
const noModels = async () => ({
  state: 'failed',
  percent: 0,
  error: unsupportedResult('web.aiModels').error,
});

function lazyFacet<Name extends keyof WebFacets>(name: Name, members: readonly string[], atOnce = {}) {
  const lazyMember =
    (member: string) =>
    async (...args: unknown[]) => {
      const facet = (await import('./facets')).webFacets[name] as unknown as Members;
      return facet[member] ? facet[member](...args) : unsupportedResult(`web.${member}`);
    };
  const lazy = Object.fromEntries(members.map(member => [member, lazyMember(member)]));
  return { ...lazy, ...atOnce } as unknown as WebFacets[Name];
}

/**
 * The facets that the web back end and the page's own database answer. Their code loads with the first call, so that
 * the desktop edition never reads it. A member that they don't have says that this edition lacks it.
 */
export const lazyWebFacets = (): WebFacets => ({
  http: lazyFacet('http', facetMembers.http),
  auth: lazyFacet('auth', [...facetMembers.auth, 'sessionConfig']),
  media: lazyFacet('media', [...facetMembers.media, 'readAssetBlob', 'resolveAssetStream'], {
    onFileImportProgress: neverFires,
    aiModels: { getStatus: noModels, ensure: noModels, onStatus: neverFires },
  }),
  cloudMedia: lazyFacet('cloudMedia', [
    'ensureUploaded',
    'isInCloud',
    'inCloud',
    'download',
    'pendingCount',
    'uploadFailed',
    'fileMaxBytes',
  ]),
});
