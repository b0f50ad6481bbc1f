import { openDocument } from '@/canvas/model/openDocument';
import { peekCanvasReadonly } from '@/canvas/model/readonlyState';
import { type CanvasNodeData, isContent } from '@/canvas/model/records';
import { contentNode } from '@/canvas/view/results/besideSource';
import { withTimeout } from '@/common/async';
import { createLog } from '@/common/log';
import { connectGenerationNeighbours } from '@/generation/neighbours';
import { toast } from '@/kit/dialogs/toast';
import { sweepDeletedMedia } from '@/projects/collection/mediaGc';
import { changeWorkbench } from '@/projects/nodeWork';
import { currentProject } from '@/projects/open/openProject';
import { persistImageBlob } from '@/storage/assets/persistImage';
import { smallPictures } from '@/storage/media/smallPictures';
import { layerSelectionStore } from '../view/selection';
import { flattenLayerStack } from './drawStack';
import type { LayerStack } from './records';
import { readLayerStack, visibleLayers } from './stack';

const log = createLog('layerSplit');

const settleMs = 1000;
/** While a layer is selected the next change comes soon, and each drawing is a file. */
const atWorkMs = 10_000;
/** A run doesn't wait longer for a layer that can't be read. */
const runWaitsMs = 30_000;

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

/** Drawings that others have taken the place of. Looking for who else names them takes a while, so that it waits. */
const outdated: string[] = [];

/**
 * Outside its view a layers node is the picture of its layers. One page-wide service draws it when the work
 * on them rests, and at once for a run that sends it.
 */
export function startComposites(): () => void {
  let isStopped = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  /** What is being drawn for each node, or couldn't be. A copy has the same layers, and a picture of its own. */
  const drawings = new Map<string, { stack: LayerStack; ended: Promise<void> }>();
  /** The layers of each node that has some. */
  let seen = new Map<string, unknown>();

  async function draw(nodeId: string, stack: LayerStack) {
    const projectId = currentProject()?.id;
    const layersDrawn = drawingKey(stack);
    const picture = await flattenLayerStack(stack);
    const saved = await persistImageBlob(picture, { projectId: projectId ?? '', baseName: '分层' });
    if (isStopped || currentProject()?.id !== projectId || peekCanvasReadonly()) return;
    const before = contentNode(nodeId)?.data;
    // A later drawing may have needed less time.
    if (!undrawnLayers(before)) return;
    if (before?.image && before.layersDrawn) outdated.push(before.image);
    changeWorkbench(nodeId, data =>
      readLayerStack(data)
        ? { localFilePath: undefined, thumbnail: undefined, ...saved, layersDrawn }
        : undefined,
    );
    // So that they show at once when the node is selected.
    for (const { image } of visibleLayers(stack)) void smallPictures.find(image);
  }

  async function drawIfStale(nodeId: string) {
    const stack = undrawnLayers(contentNode(nodeId)?.data);
    if (!stack || stack.status === 'splitting' || isStopped || peekCanvasReadonly()) return;
    const known = drawings.get(nodeId);
    const drawing = known?.stack === stack ? known : { stack, ended: draw(nodeId, stack) };
    drawings.set(nodeId, drawing);
    await drawing.ended;
    if (drawings.get(nodeId) === drawing) drawings.delete(nodeId);
  }

  /** What couldn't be drawn is tried again: the run would be paid for with an older picture. */
  const drawForRun = (nodeId: string) =>
    drawIfStale(nodeId).catch(() => {
      drawings.delete(nodeId);
      return drawIfStale(nodeId);
    });

  async function drawAll() {
    for (const nodeId of seen.keys())
      await drawIfStale(nodeId).catch(error => log.error('合成图重算失败:', error));
  }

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
    timer = setTimeout(drawAll, layerSelectionStore.getState().layerId ? atWorkMs : settleMs);
  }

  look();
  const stops = [
    openDocument.subscribe('nodes', look),
    // The node's own tools take its picture from now on.
    layerSelectionStore.subscribe((now, before) => before.layerId && !now.layerId && void drawAll()),
    connectGenerationNeighbours({
      async drawPictures(nodeIds) {
        const pictureOf = (nodeId: string) => contentNode(nodeId)?.data.image;
        const before = new Map(nodeIds.filter(id => seen.has(id)).map(id => [id, pictureOf(id)]));
        try {
          const drawing = Promise.all([...before.keys()].map(drawForRun));
          await withTimeout(drawing, runWaitsMs, '图层图片读取超时');
        } catch (error) {
          log.error('合成图重算失败:', error);
          toast.error('图层无法合成图片，所以没有继续。请检查网络和磁盘空间，或隐藏无法打开的图层后重试');
          return undefined;
        }
        return (address, nodeId = '') => (before.get(nodeId) === address && pictureOf(nodeId)) || address;
      },
    }),
  ];
  return () => {
    isStopped = true;
    clearTimeout(timer);
    for (const stop of stops) stop();
    if (outdated.length > 0) void sweepDeletedMedia(outdated.splice(0));
  };
}
