import { memo, type SyntheticEvent, useState } from 'react';
import { useDownscaledImage } from '@/storage/media/decoding/useDownscaledImage';
import { gradingToCssFilter, hasAdjustments } from '@/storage/media/output/grading';
import { smallPictures } from '@/storage/media/smallPictures';
import { useFound } from '@/storage/media/useSmallPicture';
import type { Layer, LayerFrame } from '../../stack/records';
import { useLayerPreview } from '../previews';
import { frameStyle } from './boxes';
import styles from './layerCanvas.module.css';

/**
 * The address to show: a small version until the sharp one has loaded, and the previous picture until the next can be
 * shown.
 */
function useShownPicture({ nodeId, layer: { id, image }, maxEdge, isSmall }: LayerImageProps) {
  const preview = useLayerPreview(nodeId, id);
  // The small version is shared with the layer list. Decoding a large picture takes long.
  const found = useFound(image, isSmall ? smallPictures.find : smallPictures.findKept);
  const small = found === image ? null : found;
  const sharp = useDownscaledImage(image, isSmall && small !== null ? undefined : maxEdge)?.url;
  const wanted = preview ?? sharp ?? small ?? undefined;
  const [shown, setShown] = useState(wanted);
  if (wanted && wanted !== shown) setShown(wanted);
  return wanted ?? shown;
}

interface LayerImageProps {
  nodeId: string;
  layer: Layer;
  /** The frame to show the layer in. During a drag it differs from the layer's own. */
  frame: LayerFrame;
  /** The long edge of the sharp picture, in pixels. */
  maxEdge: number;
  /** Whether the layer is shown so small that a small version will do. */
  isSmall?: boolean;
  onSettle(layerId: string, hasFailed: boolean): void;
}

export const LayerImage = memo(function LayerImage(props: LayerImageProps) {
  const { layer, frame, onSettle } = props;
  const { id, opacity, rotation, adjustments } = layer;
  const src = useShownPicture(props);
  if (!src) return null;
  const filter = adjustments && hasAdjustments(adjustments) ? gradingToCssFilter(adjustments) : undefined;
  return (
    <img
      alt=""
      src={src}
      draggable={false}
      decoding="async"
      className={styles.layer}
      style={{ ...frameStyle(frame, rotation), opacity, filter }}
      data-layer-id={id}
      onLoad={({ currentTarget }) =>
        // A loaded picture is still to be decoded. Without waiting for that, the layers would appear one by one.
        void currentTarget.decode().then(
          () => onSettle(id, false),
          () => onSettle(id, false),
        )
      }
      onError={(event: SyntheticEvent<HTMLImageElement>) =>
        // The event may come from a preview that was just removed, not from the layer's picture.
        event.currentTarget.getAttribute('src') === src && onSettle(id, true)
      }
    />
  );
});
