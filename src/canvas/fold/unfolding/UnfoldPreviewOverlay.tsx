import { Check, X } from 'lucide-react';
import { type CSSProperties, useEffect, useMemo, useSyncExternalStore, type WheelEvent } from 'react';
import { useShallow } from 'zustand/shallow';
import { boxAround } from '@/canvas/model/boxes';
import { useOpenDocument } from '@/canvas/model/hooks';
import { projection } from '@/canvas/view/flow/projection/projection';
import { canvasViewport } from '@/canvas/view/flow/viewport/canvasViewport';
import { useModalStack, usePopoverStack } from '@/kit/overlays/overlayStack';
import { zLayers } from '@/kit/zLayers';
import { FoldFace } from '../faces/FoldFace';
import { useDeckFaces } from '../faces/foldDeckStores';
import { foldStack } from '../foldStack';
import { createFreeTest, planUnfoldLayout } from './planUnfoldLayout';
import type { UnfoldPreview } from './unfold';
import styles from './unfolding.module.css';
import { useUnfoldDrag } from './useUnfoldDrag';

const { cancelUnfoldPreview, commitUnfoldAt } = foldStack;

/** A style rule that takes a deck and its connections out of sight. */
function hidingRule(deckId: string): string {
  const links = projection
    .layout()
    .links.filter(({ source, target }) => source.id === deckId || target.id === deckId);
  const selectors = [
    `.react-flow__node[data-id="${CSS.escape(deckId)}"]`,
    ...links.map(({ connection }) => `.react-flow__edge[data-id="${CSS.escape(connection.id)}"]`),
  ];
  return `${selectors.join(',')}{opacity:0}`;
}

/** The shield lies over the pane, and the free place may be out of view. */
function pan({ deltaX, deltaY }: WheelEvent) {
  const { x, y, zoom } = canvasViewport.current();
  canvasViewport.moveTo({ x: x - deltaX, y: y - deltaY, zoom });
}

/** Shows where a deck's cards would land, and lets the user carry them to a free place. */
export function UnfoldPreviewOverlay({ deckId, offset }: UnfoldPreview) {
  const nodes = useOpenDocument('nodes');
  const faces = useDeckFaces(deckId);
  const readViewport = useShallow(canvasViewport.current);
  const { x, y, zoom } = useSyncExternalStore(canvasViewport.subscribe, () => readViewport(undefined));
  const plan = useMemo(() => planUnfoldLayout(nodes, deckId), [nodes, deckId]);
  const isFreeAt = useMemo(() => createFreeTest(nodes, plan), [nodes, plan]);
  const hiding = useMemo(() => hidingRule(deckId), [deckId]);
  const drag = useUnfoldDrag(isFreeAt, at => commitUnfoldAt(deckId, at));
  // As a dialog the preview holds the canvas's keys back; as a popover it gets Escape first.
  useModalStack(true, cancelUnfoldPreview);
  usePopoverStack(true, cancelUnfoldPreview);
  useEffect(() => {
    if (plan.length === 0) cancelUnfoldPreview();
  }, [plan]);

  const frame = boxAround(plan.map(({ rect }) => rect));
  if (!frame) return null;
  const topmost = plan.map(({ rect }) => rect).reduce((a, b) => ((b.y - a.y || b.x - a.x) < 0 ? b : a));
  const state = isFreeAt(offset) ? 'ok' : 'danger';
  const groupStyle = {
    width: frame.width,
    height: frame.height,
    transform: `translate(${x}px, ${y}px) scale(${zoom}) translate(${frame.x + offset.x}px, ${frame.y + offset.y}px)`,
    '--inverse-zoom': 1 / zoom,
    '--top': `${y + (frame.y + offset.y) * zoom}px`,
  } as CSSProperties;

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it keeps the hand from the canvas
    <div
      className={styles.shield}
      style={{ zIndex: zLayers.NODE_UI }}
      data-testid="fold-unfold-shield"
      onContextMenu={event => event.preventDefault()}
      onWheel={pan}
    >
      <style>{hiding}</style>
      <div className={styles.group} style={groupStyle} data-state={state} {...drag}>
        {plan.map(({ id, rect }, index) => (
          <div
            key={id}
            className={styles.card}
            style={{ left: rect.x - frame.x, top: rect.y - frame.y, width: rect.width, height: rect.height }}
          >
            {faces[index] && <FoldFace item={faces[index]} showName />}
            <span className={styles.mark}>{state === 'ok' ? <Check /> : <X />}</span>
          </div>
        ))}
        <button
          type="button"
          className={styles.close}
          style={{ left: topmost.x + topmost.width - frame.x }}
          aria-label="取消展开"
          title="取消展开"
          onPointerDown={event => event.stopPropagation()}
          onClick={cancelUnfoldPreview}
        >
          <X />
        </button>
        <p role="status" className={styles.hint}>
          {state === 'ok' ? '位置可用，松开鼠标放置' : '与其它节点重叠，拖到空白处放置'}
        </p>
      </div>
    </div>
  );
}
