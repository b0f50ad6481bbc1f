/*
 * Builds the browser's four facets once, when this module is first imported. `getWebMediaContext`
 * is handed over uncalled, so importing opens no database; the media facets open it when a call
 * needs it.
 */
import { getWebMediaContext } from './context';
import { createWebCloudMedia } from './media/cloudMediaFacet';
import { createWebMediaFacet } from './media/mediaFacet';
import { createWebHttpFacet } from './requests/httpFacet';
import { createWebUploadToCos } from './requests/uploadToCos';
import { createWebAuthFacet } from './session/authFacet';

export const webFacets = {
  http: { ...createWebHttpFacet(), uploadToCos: createWebUploadToCos() },
  auth: createWebAuthFacet(),
  media: createWebMediaFacet(getWebMediaContext),
  cloudMedia: createWebCloudMedia(getWebMediaContext),
};
