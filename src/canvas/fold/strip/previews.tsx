import { useState } from 'react';
import { MediaLightbox } from '@/canvas/view/lightbox/MediaLightbox';
import { Modal } from '@/kit/overlays/Modal';
import { deckViewStore } from '../deckViewStore';
import { goToDeckCard } from '../faces/foldDeckStores';
import { foldStack } from '../foldStack';
import styles from './strip.module.css';

/** The pictures of a deck, one at a time. The deck turns its cards along. */
export function FoldLightbox() {
  const lightbox = deckViewStore(state => state.lightbox);
  const item = lightbox?.items[lightbox.index];
  if (!lightbox || !item) return null;
  const { deckId, items } = lightbox;

  function page(index: number) {
    deckViewStore.setState({ lightbox: { deckId, items, index } });
    goToDeckCard(deckId, items[index]?.deckIndex ?? 0);
  }

  return (
    <MediaLightbox
      imageUrl={item.url}
      items={items}
      index={lightbox.index}
      onIndexChange={page}
      onClose={() => deckViewStore.setState({ lightbox: null })}
      actions={[
        { label: '移出折叠堆', onClick: () => foldStack.moveOut(deckId, item.id) },
        { label: '提取副本', onClick: () => foldStack.extractCopy(deckId, item.id) },
      ]}
    />
  );
}

export function FoldTextPreview() {
  const preview = deckViewStore(state => state.textPreview);
  // The dialog keeps its words while it leaves.
  const [shown, setShown] = useState(preview);
  if (preview && preview !== shown) setShown(preview);
  return (
    <Modal
      open={preview !== null}
      width={560}
      title={shown?.title}
      onClose={() => deckViewStore.setState({ textPreview: null })}
    >
      <p className={styles.fullText}>{shown?.text}</p>
    </Modal>
  );
}
