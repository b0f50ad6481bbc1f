import { type CSSProperties, type MouseEvent, useEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { clamp } from '@/common/numbers';
import { usePopoverStack } from '@/kit/overlays/overlayStack';
import type { Edges } from '@/kit/overlays/place';
import { zLayers } from '@/kit/zLayers';
import { useDisplayMediaUrl } from '@/storage/media/sync/useSyncedMediaSource';
import styles from './hoverPreview.module.css';

type Placement = 'auto' | 'right' | 'center';

interface HoverPreviewOptions {
  delayMs?: number;
  /** The side of the preview's box, in pixels. */
  size?: number;
  /** "auto" is above the thumbnail, or else below; "center" is over the dimmed page. */
  placement?: Placement;
  trigger?: 'hover' | 'click';
  zIndex?: number;
}

const margin = 12;

/** For "right", `top` is the middle of the box. */
export function placeHoverPreview(
  thumb: Edges,
  size: number,
  placement: Placement,
  { innerWidth, innerHeight }: Pick<Window, 'innerWidth' | 'innerHeight'>,
): Pick<CSSProperties, 'left' | 'top'> {
  if (placement === 'center') return { left: '50%', top: '50%' };
  const inside = (start: number, room: number) => clamp(start, margin, room - size - margin);
  if (placement === 'right') {
    const fits = thumb.right + size + 2 * margin <= innerWidth;
    return {
      left: inside(fits ? thumb.right + margin : thumb.left - size - margin, innerWidth),
      top: inside((thumb.top + thumb.bottom - size) / 2, innerHeight) + size / 2,
    };
  }
  const above = thumb.top - size - margin;
  return {
    left: inside((thumb.left + thumb.right - size) / 2, innerWidth),
    top: inside(above < margin ? thumb.bottom + margin : above, innerHeight),
  };
}

/** A larger view of a thumbnail's picture: spread `hoverProps` on the thumbnail, and render `preview` beside it. */
export function useHoverPreview(address: string | null | undefined, options: HoverPreviewOptions = {}) {
  const {
    delayMs = 300,
    size = 260,
    placement = 'auto',
    trigger = 'hover',
    zIndex = zLayers.TOOLTIP,
  } = options;
  const url = useDisplayMediaUrl(address);
  const [shown, setShown] = useState<{ url: string; thumb: Element; place: CSSProperties }>();
  if (shown && shown.url !== url) setShown(undefined);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  function open(thumb: Element) {
    const place = placeHoverPreview(thumb.getBoundingClientRect(), size, placement, window);
    if (url) setShown({ url, thumb, place });
  }

  function close() {
    clearTimeout(timer.current);
    setShown(undefined);
  }

  const clicked = trigger === 'click' ? shown?.thumb : undefined;
  usePopoverStack(clicked !== undefined, close);
  useEffect(() => {
    if (!clicked) return;
    const closeFromOutside = ({ target }: Event) => clicked.contains(target as Node) || setShown(undefined);
    document.addEventListener('pointerdown', closeFromOutside, true);
    return () => document.removeEventListener('pointerdown', closeFromOutside, true);
  }, [clicked]);

  const onHover = {
    onMouseEnter({ currentTarget }: MouseEvent) {
      clearTimeout(timer.current);
      timer.current = setTimeout(() => open(currentTarget), delayMs);
    },
    onMouseLeave: close,
  };
  const onClick = { onClick: ({ currentTarget }: MouseEvent) => (shown ? close() : open(currentTarget)) };
  const style = { ...shown?.place, zIndex, '--size': `${size}px` };
  return {
    hoverProps: trigger === 'hover' ? onHover : onClick,
    preview:
      shown &&
      createPortal(
        <>
          {placement === 'center' && <div className={styles.dim} style={{ zIndex: zIndex - 1 }} />}
          <img
            className={styles.preview}
            data-placement={placement}
            style={style}
            src={shown.url}
            alt="预览"
          />
        </>,
        document.body,
      ),
  };
}
