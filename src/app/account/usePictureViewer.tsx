/*
 * Gives the caller a function that opens a picture by its URL, and the viewer element to render.
 * The lightbox is mounted only while a URL is set.
 */
import { Suspense, useState } from 'react';
import { LateDialogFailure } from '@/kit/late/LateFailure';
import { latePart } from '@/kit/late/latePart';

const MediaLightbox = latePart(
  async () => (await import('@/canvas/view/lightbox/MediaLightbox')).MediaLightbox,
  LateDialogFailure,
);

/** The canvas's lightbox, for a picture that is on no canvas. */
export function usePictureViewer() {
  const [imageUrl, showPicture] = useState('');
  const viewer = imageUrl && (
    <Suspense>
      <MediaLightbox imageUrl={imageUrl} onClose={() => showPicture('')} />
    </Suspense>
  );
  return { showPicture, viewer };
}
