import { ViewportPortal } from '@xyflow/react';
import { type ComponentProps, useEffect, useEffectEvent } from 'react';
import { useSeenBox } from '../useSeenBox';
import styles from './strip.module.css';

interface DeckPanelProps extends ComponentProps<'section'> {
  /** The node that the panel stands beside. */
  nodeId: string;
  /** How far that node's cards reach, in its widths. */
  reach?: number;
  /** A press on the empty canvas. */
  onDismiss(): void;
}

/** The panel's layer, above every node, also a selected one. */
const panelLayer = 5500;

function isOnEmptyCanvas(target: EventTarget | null): boolean {
  return (
    target instanceof Element &&
    target.closest('.react-flow__pane') !== null &&
    !target.closest('.react-flow__node, .fold-strip, .fold-grid-panel')
  );
}

/** A panel to the right of a deck, which pans and zooms with the canvas. */
export function DeckPanel({ nodeId, reach = 1, onDismiss, className, ...rest }: DeckPanelProps) {
  const box = useSeenBox(nodeId);
  const dismiss = useEffectEvent(onDismiss);
  useEffect(() => {
    const handlePress = ({ target }: PointerEvent) => isOnEmptyCanvas(target) && dismiss();
    document.addEventListener('pointerdown', handlePress, true);
    return () => document.removeEventListener('pointerdown', handlePress, true);
  }, []);
  if (!box) return null;
  return (
    <ViewportPortal>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: its cards have menus of their own */}
      <section
        {...rest}
        className={`${styles.panel} ${className} nodrag nopan`}
        style={{ translate: `${box.x + reach * box.width + 40}px ${box.y - 12}px`, zIndex: panelLayer }}
        onContextMenu={event => event.preventDefault()}
      />
    </ViewportPortal>
  );
}
