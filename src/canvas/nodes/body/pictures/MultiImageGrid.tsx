/*
 * Lays out the unfolded pictures of a node, one cell for each slot. A filled slot resolves its own
 * medium and moves between placeholder, broken notice, saving notice and picture; an empty one
 * follows the node's generation progress. Choosing, downloading, extracting and folding go through
 * the node's actions, so the grid keeps no state of its own.
 */
import { Download, Minimize2, SquareArrowOutUpRight } from 'lucide-react';
import { type ReactEventHandler, useSyncExternalStore } from 'react';
import { sendWindowEvent } from '@/common/windowEvents';
import { generationProgress } from '@/generation/runner/generationProgress';
import { Spinner } from '@/kit/status/Loading';
import { arrivingMedia } from '@/storage/media/arrivingMedia';
import { MediaSyncPlaceholder } from '@/storage/media/sync/MediaSyncPlaceholder';
import { mediaSyncStateOf } from '@/storage/media/sync/syncState';
import type { NodeView } from '../../registry/records';
import { useResolvedMedia } from '../media/useResolvedMedia';
import { BrokenImage, NoImage } from '../placeholders';
import { GatedImage } from './GatedImage';
import { PictureButton } from './MultiImageBar';
import styles from './pictures.module.css';

type LoadHandler = ReactEventHandler<HTMLImageElement>;

/** All pictures of a run in two columns. The main one gives the cells their shape. */
export function MultiImageGrid({ node, onLoad }: { node: NodeView; onLoad: LoadHandler }) {
  // With no index stored, the first slot is the main one. The button that folds the grid sits on
  // the main picture's card, so an empty main slot makes the grid show one itself.
  const { images = [], selectedImageIndex = 0 } = node.data;
  // Only one cell reports its load. With slots ['', 'b', 'c'] and index 0 the main slot is empty,
  // so slot 1 reports; if all are empty this is -1 and none does.
  const shapeGiver = images[selectedImageIndex] ? selectedImageIndex : images.findIndex(Boolean);
  return (
    <div className={styles.grid}>
      {images.map((image, index) => (
        <div key={index} className={styles.cell} style={{ animationDelay: `${index * 0.05}s` }}>
          {image ? (
            <GridImageCard
              node={node}
              image={image}
              index={index}
              onLoad={index === shapeGiver ? onLoad : undefined}
            />
          ) : (
            <EmptySlot nodeId={node.id} />
          )}
        </div>
      ))}
      {!images[selectedImageIndex] && (
        <div className={styles.buttons}>
          <PictureButton title="收起" onClick={node.actions.handleToggleExpand}>
            <Minimize2 size={13} />
          </PictureButton>
        </div>
      )}
    </div>
  );
}

/** The place of a picture that is still to come. Once the run has ended, it will stay empty. */
function EmptySlot({ nodeId }: { nodeId: string }) {
  // The snapshot is reduced to a boolean, so the slot renders again when progress appears or goes,
  // not at each step of it.
  const isComing = useSyncExternalStore(generationProgress.subscribe, () =>
    Boolean(generationProgress.readNode(nodeId)),
  );
  return isComing ? <Coming word="生成中..." /> : <NoImage />;
}

/**
 * Serves both waits: for a picture being generated, and for one that has a link but is still being
 * stored.
 */
const Coming = ({ word }: { word: string }) => (
  <div className={styles.coming}>
    <Spinner />
    {word}
  </div>
);

interface GridImageCardProps {
  node: NodeView;
  image: string;
  index: number;
  onLoad?: LoadHandler;
}

/**
 * The saving notice can lie over a picture, while a sync placeholder or a broken notice takes the
 * picture's place.
 */
function GridImageCard({ node: { id, data, actions, lodActive }, image, index, onLoad }: GridImageCardProps) {
  // No callback for keeping thumbnails is passed: the node has a single thumbnail field, which
  // couldn't tell whose picture it holds.
  const media = useResolvedMedia({ image, isOneOfSeveral: true });
  // While the medium is awaited, the resolved address is a placeholder that an image element can't
  // load.
  const syncState = mediaSyncStateOf(media.resolvedImage);
  // The default must match the grid's, or the ring and the shape would belong to different cells.
  const isSelected = index === (data.selectedImageIndex ?? 0);
  const select = () => actions.handleSelectMainImage(index);
  return (
    <>
      {syncState && <MediaSyncPlaceholder state={syncState} />}
      {media.isBroken && <BrokenImage onReload={media.reload} />}
      {media.isResolving && arrivingMedia.has(image) && <Coming word="正在保存" />}
      {!syncState && !media.isBroken && (
        <GatedImage
          src={media.resolvedImage}
          alt={`Image ${index + 1}`}
          fetchPriority="low"
          onLoad={onLoad}
          onError={media.handleImageError}
          onClick={select}
          // The node's menu means the chosen picture.
          onContextMenu={select}
          onDoubleClick={event => {
            // Keeps the double click from the elements around the grid. The lightbox gets the
            // stored address, as the resolved one may be just a thumbnail.
            event.stopPropagation();
            sendWindowEvent('orvex_open_lightbox', { imageUrl: image, nodeId: id });
          }}
        />
      )}
      {isSelected && <i className={styles.mainRing} />}
      {!lodActive && (
        <div className={`${styles.buttons} ${isSelected ? '' : styles.onHover}`}>
          <PictureButton title="下载此图" onClick={() => actions.handleDownloadImage(index)}>
            <Download size={13} />
            下载
          </PictureButton>
          <PictureButton title="提取到新节点" onClick={() => actions.handleExtractImage(index)}>
            <SquareArrowOutUpRight size={13} />
          </PictureButton>
          {isSelected ? (
            <PictureButton title="收起多图" onClick={actions.handleToggleExpand}>
              收起
            </PictureButton>
          ) : (
            <PictureButton title="设为本节点主图" onClick={select}>
              设为主图
            </PictureButton>
          )}
        </div>
      )}
    </>
  );
}
