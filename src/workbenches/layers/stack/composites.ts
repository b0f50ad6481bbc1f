import { openDocument } from '@/canvas/model/openDocument';
import { peekCanvasReadonly } from '@/canvas/model/readonlyState';
import { type CanvasNodeData, isContent } from '@/canvas/model/records';
import { createLog } from '@/common/log';
import { changeWorkbench } from '@/projects/nodeWork';
import { currentProject } from '@/projects/open/openProject';
import { persistImageBlob } from '@/storage/assets/persistImage';
import { smallPictures } from '@/storage/media/smallPictures';
import { flattenLayerStack } from './drawStack';
import type { LayerStack } from './records';
import { readLayerStack, visibleLayers } from './stack';

const log = createLog('layerSplit');

const settleMs = 1000;

/**
 * Tells one drawing of a stack from another. A file counts by its name: saving, packing and copying a project move it.
 */
function drawingKey(stack: LayerStack): string {
  const fileOf = (address: string) => address.slice(Math.max(0, address.search(/[^/\\]*$/))).slice(-80);
  const drawn = visibleLayers(stack).map(({ image, x, y, w, h, opacity, rotation, adjustments }) => [
    fileOf(image),
    x,
    y,
    w,
    h,
    opacity ?? 1,
    rotation ?? 0,
    adjustments ?? {},
  ]);
  return JSON.stringify(drawn);
}

/** The layers that a node's picture doesn't show yet. */
export function undrawnLayers(data: CanvasNodeData | undefined): LayerStack | undefined {
  const stack = readLayerStack(data);
  return stack && stack.layers.length > 0 && drawingKey(stack) !== data?.layersDrawn ? stack : undefined;
}

/** Outside its view a layers node is the picture of its layers: one page-wide service draws it after the last change. */
export function startComposites(): () => void {
  let isStopped = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  /** Stacks that were looked at and need no drawing, or can't be drawn. */
  const done = new WeakSet<LayerStack>();
  let isDrawing = false;

  async function draw(nodeId: string, stack: LayerStack) {
    const projectId = currentProject()?.id;
    const layersDrawn = drawingKey(stack);
    const picture = await flattenLayerStack(stack);
    const saved = await persistImageBlob(picture, { projectId: projectId ?? '', baseName: '分层' });
    if (isStopped || currentProject()?.id !== projectId || peekCanvasReadonly()) return;
    // A later change is drawn in its turn.
    changeWorkbench(nodeId, data =>
      readLayerStack(data)
        ? { localFilePath: undefined, thumbnail: undefined, ...saved, layersDrawn }
        : undefined,
    );
    // So that they show at once when the node is selected.
    for (const { image } of visibleLayers(stack)) await smallPictures.find(image);
  }

  async function drawStale() {
    if (isDrawing) return;
    isDrawing = true;
    try {
      for (const { id } of openDocument.nodes) {
        if (isStopped || peekCanvasReadonly()) return;
        const node = openDocument.node(id);
        const stack = node && isContent(node) ? undrawnLayers(node.data) : undefined;
        if (!stack || done.has(stack)) continue;
        done.add(stack);
        await draw(id, stack).catch(error => log.error('合成图重算失败:', error));
      }
    } finally {
      isDrawing = false;
    }
  }

  let seen = new Map<string, unknown>();
  /** Progress, drags and other nodes' changes come by here too, and cost a look at the identities only. */
  function look() {
    const stacks = new Map<string, unknown>();
    for (const node of openDocument.nodes)
      if (isContent(node) && node.data.layerStack) stacks.set(node.id, node.data.layerStack);
    const hasChanged = [...stacks].some(([id, stack]) => seen.get(id) !== stack);
    seen = stacks;
    if (hasChanged) drawSoon();
  }

  function drawSoon() {
    clearTimeout(timer);
    timer = setTimeout(async () => {
      if (isDrawing) return drawSoon();
      await drawStale();
    }, settleMs);
  }

  look();
  const stop = openDocument.subscribe('nodes', look);
  return () => {
    isStopped = true;
    clearTimeout(timer);
    stop();
  };
}
