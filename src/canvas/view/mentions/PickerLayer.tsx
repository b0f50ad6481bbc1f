import type { ReactNode, Ref } from 'react';
import { createPortal } from 'react-dom';
import { useOverlayContext } from '@/kit/overlays/overlayContext';
import { zLayers } from '@/kit/zLayers';
import styles from './picker.module.css';
import type { PickerPosition } from './records';

interface PickerLayerProps {
  ref: Ref<HTMLDivElement>;
  position: PickerPosition;
  zIndex?: number;
  /** Panels with a fixed place. */
  children: ReactNode;
}

/** Holds a picker over the page, and over the dialog that it was opened in. A press on it leaves the focus in the text. */
export function PickerLayer({ ref, position, zIndex = zLayers.POPOVER, children }: PickerLayerProps) {
  const { popovers, minLayer } = useOverlayContext();
  if (position.top <= 0) return null;
  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: the press does nothing.
    <div
      ref={ref}
      className={styles.layer}
      style={{ zIndex: Math.max(zIndex, minLayer) }}
      data-popovers={popovers || undefined}
      onMouseDown={event => event.preventDefault()}
    >
      {children}
    </div>,
    document.body,
  );
}
