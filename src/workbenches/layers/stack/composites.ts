import { openDocument } from '@/canvas/model/openDocument';
import { peekCanvasReadonly } from '@/canvas/model/readonlyState';
import { type CanvasNodeData, isContent } from '@/canvas/model/records';
import { contentNode } from '@/canvas/view/results/besideSource';
import { wait, withTimeout } from '@/common/async';
import { createLog } from '@/common/log';
import { connectGenerationNeighbours } from '@/generation/neighbours';
import { toast } from '@/kit/dialogs/toast';
import { sweepDeletedMedia } from '@/projects/collection/mediaGc';
import { addLeaveGuard } from '@/projects/leaving/leaveGuards';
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
/** The pause while a layer is selected: the next change comes soon, and each drawing is stored as a file. */
const atWorkMs = 10_000;
/** The longest that a run waits for the picture of its layers: one of them may be unreadable. */
const runWaitsMs = 30_000;
/** The longest that the project stays open for its layers' pictures. */
const leavingWaitsMs = 3000;

/**
 * A mark of a stack's appearance. Files count by their names, since saving, packing and copying a project move them.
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

/** Replaced drawings, whose files are deleted later: it takes a while to make sure that nobody else uses them. */
const outdated: string[] = [];

/**
 * Everything outside the layers' own view sees a layers node as one picture. This service draws that picture when the
 * user pauses, and at once for a run that sends it.
 */
export function startComposites(): () => void {
  let isStopped = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  /**
   * The drawing under way or last failed for each node. By node, since a copy has the same layers but a picture of its
   * own.
   */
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
    // A later drawing may have been faster and is there already.
    if (!undrawnLayers(before)) return;
    if (before?.image && before.layersDrawn) outdated.push(before.image);
    changeWorkbench(nodeId, data =>
      readLayerStack(data)
        ? { localFilePath: undefined, thumbnail: undefined, ...saved, layersDrawn }
        : undefined,
    );
    // Prepares small versions, so that the layers show at once when the node is selected.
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

  /**
   * Draws a node for a run, also after a failed attempt: otherwise the run would send an outdated picture, and cost.
   */
  const drawForRun = (nodeId: string) =>
    drawIfStale(nodeId).catch(() => {
      drawings.delete(nodeId);
      return drawIfStale(nodeId);
    });

  async function drawAll() {
    for (const nodeId of seen.keys())
      await drawIfStale(nodeId).catch(error => log.error('合成图重算失败:', error));
  }

  /** Looks for changed layers. Called at every change of any node, so it compares identities only. */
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
    // When no layer is selected any more, the node's own tools are back, and they use its picture.
    layerSelectionStore.subscribe((now, before) => before.layerId && !now.layerId && void drawAll()),
    // The project's cover is one of its nodes' pictures.
    addLeaveGuard({
      save: async () => {},
      leave: () => Promise.race([drawAll(), wait(leavingWaitsMs)]).then(() => true),
    }),
    connectGenerationNeighbours({
      async drawPictures(nodeIds, { isQuiet = false } = {}) {
        const pictureOf = (nodeId: string) => contentNode(nodeId)?.data.image;
        const before = new Map(nodeIds.filter(id => seen.has(id)).map(id => [id, pictureOf(id)]));
        try {
          const drawing = Promise.all([...before.keys()].map(drawForRun));
          await withTimeout(drawing, runWaitsMs, '图层图片读取超时');
        } catch (error) {
          log.error('合成图重算失败:', error);
          if (!isQuiet)
            toast.error('图层无法合成图片，所以没有继续。请检查网络和磁盘空间，或隐藏无法打开的图层后重试');
          return undefined;
        }
        // A list that has been open for a while may have an even older one.
        const isOwn = (address: string, nodeId: string) =>
          before.get(nodeId) === address || (before.has(nodeId) && outdated.includes(address));
        return (address, nodeId = '') => (isOwn(address, nodeId) && pictureOf(nodeId)) || address;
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
