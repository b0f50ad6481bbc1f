import { MediaLightbox } from '@/canvas/view/lightbox/MediaLightbox';
import type { WindowEvents } from '@/common/windowEvents';
import type { OverlayProps } from '@/workbenches/frame/records';

export function Lightbox({ request, onClose }: OverlayProps<WindowEvents['orvex_open_lightbox']>) {
  return <MediaLightbox imageUrl={request.imageUrl} onClose={onClose} />;
}
