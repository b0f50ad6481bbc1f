import { addLeaveGuard } from '../../leaving/leaveGuards';
import { type HostedOverlay, hostedOverlay } from './hostedOverlay';
import { setOverlays } from './overlayState';

/** The rails offer the tools among these once they stand in the list below. */
export type OverlayName =
  'imageEditor' | 'lightbox' | 'library' | 'collage' | 'speech' | 'cut' | 'blackScreenDebug';

/** All that opens above the canvas, in the order in which it is mounted. */
export const overlayList: Partial<Record<OverlayName, HostedOverlay>> = {
  cut: hostedOverlay({
    load: async () => (await import('@/workbenches/cut/CutWorkbench')).CutWorkbench,
    props: ({ showCutEditor }) =>
      showCutEditor ? { addLeaveGuard, onClose: () => setOverlays({ showCutEditor: false }) } : null,
    holdsCanvas: true,
  }),
  lightbox: hostedOverlay({
    load: async () => (await import('@/canvas/view/lightbox/MediaLightbox')).MediaLightbox,
    props: ({ lightboxImage }) =>
      lightboxImage ? { imageUrl: lightboxImage, onClose: () => setOverlays({ lightboxImage: null }) } : null,
  }),
  library: hostedOverlay({
    load: async () => (await import('@/library/LibraryLayer')).LibraryLayer,
    props: () => ({}),
  }),
  blackScreenDebug: hostedOverlay({
    load: async () => (await import('./BlackScreenDebugOverlay')).BlackScreenDebugOverlay,
    props: () => (new URLSearchParams(location.search).get('debug') === 'true' ? {} : null),
  }),
};
