import { type MouseEvent, type PointerEvent, useEffect, useRef } from 'react';
import { boxAround, grown } from '@/canvas/model/boxes';
import { openDocument } from '@/canvas/model/openDocument';
import type { CanvasViewport } from '@/canvas/model/records';
import { together } from '@/common/together';
import { sendWindowEvent } from '@/common/windowEvents';
import { coversCanvas } from '@/kit/covers/covers';
import { themeStore } from '@/kit/theme/themeStore';
import { zLayers } from '@/kit/zLayers';
import { useCanvasInteractionFlags } from '../gestures/interactionFlags';
import { clearedContext, createColorResolver } from '../overview/painting';
import { projection } from '../projection/projection';
import { canvasViewport } from '../viewport/canvasViewport';
import { centredOn, onScreen } from '../viewport/viewMath';
import styles from './controls.module.css';
import { failureColor, getMinimapNodeColor } from './minimapColor';

export const mapSize = { width: 220, height: 148 };
const repaintMs = 200;

/** How the whole canvas is looked at to fill the map. */
function mapViewport(): CanvasViewport {
  const view = canvasViewport.visibleBox();
  const { x, y, width, height } = grown(boxAround([projection.layout().bounds ?? view, view]) ?? view, 0.05);
  const zoom = Math.min(mapSize.width / width, mapSize.height / height);
  return centredOn({ x: x + width / 2, y: y + height / 2 }, zoom, mapSize);
}

/** The nodes are painted a few times a second at most, and not during a drag; the frame of the view follows at once. */
function startMiniMap(canvas: HTMLCanvasElement, frame: HTMLElement, isSteered: () => boolean) {
  let map = mapViewport();
  let timer: ReturnType<typeof setTimeout> | undefined;

  function placeFrame() {
    const { x, y, width, height } = onScreen(canvasViewport.visibleBox(), map);
    Object.assign(frame.style, { translate: `${x}px ${y}px`, width: `${width}px`, height: `${height}px` });
  }

  function paint() {
    timer = undefined;
    if (useCanvasInteractionFlags.getState().miniMapSuspended || isSteered()) return paintSoon();
    map = mapViewport();
    placeFrame();
    const context = clearedContext(canvas, mapSize);
    const color = createColorResolver(canvas);
    if (!context) return;
    for (const { id, node, box } of projection.layout().placed) {
      const { x, y, width, height } = onScreen(box, map);
      const shown = getMinimapNodeColor(openDocument.node(id) ?? node);
      // Failures stand out; the other nodes are drawn faintly.
      context.globalAlpha = shown === failureColor ? 1 : 0.45;
      context.fillStyle = color(shown);
      context.beginPath();
      context.roundRect(x, y, Math.max(1, width), Math.max(1, height), 2);
      context.fill();
    }
  }

  function paintSoon() {
    timer ??= setTimeout(paint, repaintMs);
  }

  paint();
  return {
    pointAt({ clientX, clientY }: MouseEvent) {
      const { left, top } = canvas.getBoundingClientRect();
      return { x: (clientX - left - map.x) / map.zoom, y: (clientY - top - map.y) / map.zoom };
    },
    stop: together(
      canvasViewport.subscribe(placeFrame),
      // A project's nodes are laid out after the map has come.
      projection.subscribe(paintSoon),
      openDocument.subscribe('viewport', paintSoon),
      openDocument.subscribe('nodes', paintSoon),
      themeStore.subscribe(paintSoon),
      () => clearTimeout(timer),
    ),
  };
}

/** The whole canvas in small. A press or a drag moves the view there; a double-click also zooms to full size. */
export function MiniMap({ left, bottom }: { left: number; bottom: number }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const frame = useRef<HTMLDivElement>(null);
  const map = useRef<ReturnType<typeof startMiniMap>>(undefined);
  const isSteered = useRef(false);

  useEffect(() => {
    if (!canvas.current || !frame.current) return;
    map.current = startMiniMap(canvas.current, frame.current, () => isSteered.current);
    return map.current.stop;
  }, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the console keeps clear of the map, wherever that stands
  useEffect(() => {
    sendWindowEvent('orvex_minimap_rect', canvas.current?.getBoundingClientRect() ?? null);
    return () => sendWindowEvent('orvex_minimap_rect', null);
  }, [left, bottom]);

  function goTo(event: MouseEvent, durationMs: number, zoom?: number) {
    if (map.current) canvasViewport.centreOn(map.current.pointAt(event), durationMs, zoom);
  }
  function press(event: PointerEvent) {
    if (event.button !== 0) return;
    event.currentTarget.setPointerCapture(event.pointerId);
    isSteered.current = true;
    goTo(event, 0);
  }

  return (
    <div
      ref={coversCanvas('controls')}
      role="img"
      aria-label="小地图"
      className={styles.miniMap}
      style={{ left, bottom, ...mapSize, zIndex: zLayers.CHROME }}
      onPointerDown={press}
      onPointerMove={event => isSteered.current && goTo(event, 0)}
      onLostPointerCapture={() => {
        isSteered.current = false;
      }}
      onDoubleClick={event => goTo(event, 400, 1)}
    >
      <canvas ref={canvas} style={mapSize} />
      <div ref={frame} className={styles.viewFrame} />
    </div>
  );
}
