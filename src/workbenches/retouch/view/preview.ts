import { sendWindowEvent } from '@/common/windowEvents';

/** Shows a picture over the panel, at its full size. */
export const preview = (imageUrl: string): void => sendWindowEvent('orvex_open_lightbox', { imageUrl });
