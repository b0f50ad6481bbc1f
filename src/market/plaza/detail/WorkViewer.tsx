/*
 * Opens a film in a modal with its player and anything else in the picture lightbox.
 */
import { MediaLightbox } from '@/canvas/view/lightbox/MediaLightbox';
import { Modal } from '@/kit/overlays/Modal';
import type { MktOutcome } from '../../records';
import { DetailVideo } from './DetailVideo';
import styles from './detail.module.css';

/** A picture or a film over the whole window. */
export function WorkViewer({
  mode,
  preview_url: src,
  poster_url: poster,
  onClose,
}: Pick<MktOutcome, 'mode' | 'preview_url' | 'poster_url'> & { onClose(): void }) {
  // Without a source nothing opens, even if there is a poster.
  if (!src) return null;
  // Takes every mode but video, so `src` has to be a picture here.
  if (mode !== 'video') return <MediaLightbox imageUrl={src} onClose={onClose} />;
  return (
    <Modal open sub scrimClosable onClose={onClose} title="播放视频" width={960}>
      <DetailVideo src={src} poster={poster} className={styles.largeFilm} />
    </Modal>
  );
}
