import { lazy, Suspense, useState } from 'react';

const MediaLightbox = lazy(async () => ({
  default: (await import('@/canvas/view/lightbox/MediaLightbox')).MediaLightbox,
}));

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
