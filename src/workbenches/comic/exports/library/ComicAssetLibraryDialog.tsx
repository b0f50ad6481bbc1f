/*
 * Shows the comic's assets in a dialog without changing them. The assets come from the comic's
 * state, `shelvesOf` groups them into labelled shelves, and an `Asset` is rendered for each entry
 * of a shelf. Without any shelf an empty state takes their place.
 */
import { LibraryBig } from 'lucide-react';
import { GatedImage } from '@/canvas/nodes/body/pictures/GatedImage';
import { Modal } from '@/kit/overlays/Modal';
import { EmptyState } from '@/kit/status/EmptyState';
import { useSmallPicture } from '@/storage/media/useSmallPicture';
import { shelvesOf } from '../../cast/assetTypes';
import { useComic } from '../../editor/comicState';
import type { ComicAsset } from '../../records';
import styles from './library.module.css';

function Asset({ asset: { name, description, image } }: { asset: ComicAsset }) {
  // The small picture can be missing for a while. An asset with an image then shows an empty
  // frame, and the text about a missing picture is kept for assets that have no image at all.
  const shown = useSmallPicture(image);
  return (
    <li title={description}>
      <span>{image ? shown && <GatedImage src={shown} alt="" /> : '还没有设定图'}</span>
      <strong>{name}</strong>
      <small>{description}</small>
    </li>
  );
}

/** Shows the comic's assets at a glance, from every step. They are edited in 角色设定. */
export function ComicAssetLibraryDialog({ onClose }: { onClose(): void }) {
  // The selector returns the stored list itself and the grouping happens outside it, so the
  // selector doesn't build a new array each time it is called.
  const shelves = shelvesOf(useComic(comic => comic.assets));
  return (
    <Modal open scrimClosable width={820} title="素材库" onClose={onClose}>
      <div className={styles.library}>
        <p className="cx-note">角色 · 场景 · 道具</p>
        {shelves.length === 0 && (
          <EmptyState size="sm" icon={<LibraryBig />} title="暂无资产（生成方案后自动填充）" />
        )}
        {shelves.map(({ label, own }) => (
          <section key={label} aria-label={label}>
            <h3>
              {label} <small>{own.length}</small>
            </h3>
            <ul>
              {own.map(asset => (
                <Asset key={asset.id} asset={asset} />
              ))}
            </ul>
          </section>
        ))}
      </div>
    </Modal>
  );
}
