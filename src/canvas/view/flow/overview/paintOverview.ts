import type { Box } from '@/canvas/model/geometry';
import { getNodePreview } from '@/canvas/model/nodePreview';
import { overlaps } from '@/canvas/model/placement/boxSearch';
import { type CanvasNode, type CanvasViewport, isGroup } from '@/canvas/model/records';
import type { Layout } from '../projection/layout';
import { type BoxOf, spans } from '../projection/nearView';
import { onScreen } from '../viewport/viewMath';

export interface Scene {
  layout: Layout;
  boxOf: BoxOf;
  viewport: CanvasViewport;
  view: Box;
  /** The node with what it holds now. */
  nodeOf(id: string): CanvasNode | undefined;
  pictureOf(source: string): ImageBitmap | undefined;
  color(cssColor: string): string;
}

function plainColor({ data }: CanvasNode): string {
  if (data.status === 'error') return 'var(--err)';
  return data.status === 'loading' ? 'var(--rec)' : 'var(--surface-3)';
}

/** The canvas from far away: lines, boxes and pictures. */
export function paintOverview(context: CanvasRenderingContext2D, scene: Scene): void {
  const { layout, boxOf, viewport, view, color } = scene;
  const { x: left, y: top, zoom } = viewport;

  context.lineWidth = 1 / devicePixelRatio;
  context.strokeStyle = color('rgb(var(--text-1-rgb) / 0.16)');
  context.beginPath();
  for (const { source, target } of layout.links) {
    const from = boxOf(source);
    const to = boxOf(target);
    if (!spans(from, to, view)) continue;
    context.moveTo((from.x + from.width) * zoom + left, (from.y + from.height / 2) * zoom + top);
    context.lineTo(to.x * zoom + left, (to.y + to.height / 2) * zoom + top);
  }
  context.stroke();

  let fill = '';
  function fillBox(cssColor: string, { x, y, width, height }: Box, margin = 0) {
    // Setting a colour costs more than filling with it.
    if (cssColor !== fill) context.fillStyle = color(cssColor);
    fill = cssColor;
    context.fillRect(x - margin, y - margin, width + 2 * margin, height + 2 * margin);
  }

  for (const item of layout.placed) {
    const node = overlaps(boxOf(item), view) && scene.nodeOf(item.id);
    if (!node) continue;
    const box = onScreen(boxOf(item), viewport);
    if (isGroup(node)) {
      fillBox(node.selected ? 'var(--brand-dim)' : 'var(--hover)', box);
      continue;
    }
    if (node.selected) fillBox('var(--brand)', box, 1.5);
    const { src } = getNodePreview(node);
    const picture = src && scene.pictureOf(src);
    if (picture) context.drawImage(picture, box.x, box.y, box.width, box.height);
    else fillBox(plainColor(node), box);
  }
}
