import { type MediaFacet, platformHost } from '@/platform/platformHost';

/**
 * Everything that the host, or the browser edition's back end, does with files: media, projects, the storage root. An
 * older host may lack members.
 */
export const platformMedia = (): Partial<MediaFacet> => platformHost.media;
