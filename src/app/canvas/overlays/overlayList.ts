import { workbenchEntries } from '@/workbenches/entries';
import '@/market/events';
import { hostedOverlay } from '@/workbenches/frame/hostedOverlay';
import type { HostedOverlay } from '@/workbenches/frame/records';

/** All that opens above the canvas on an event, in the order in which it is mounted. */
export const overlayList: readonly HostedOverlay[] = [
  ...workbenchEntries.flatMap(({ overlays = [] }) => overlays),
  hostedOverlay({
    opensOn: 'orvex_open_lightbox',
    request: detail => (detail.imageUrl ? detail : undefined),
    load: async () => (await import('./Lightbox')).Lightbox,
    closesWith: 'project',
  }),
  hostedOverlay({
    opensOn: 'orvex_publish_node',
    load: async () => (await import('@/market/publish/PublishDialog')).PublishDialog,
    closesWith: 'project',
  }),
];
