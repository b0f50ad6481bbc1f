import { openDocument } from '@/canvas/model/openDocument';
import { peekCanvasReadonly } from '@/canvas/model/readonlyState';
import { type CanvasNodeData, isContent } from '@/canvas/model/records';
import { contentNode } from '@/canvas/view/results/besideSource';
import { createLog } from '@/common/log';
import { connectGenerationNeighbours } from '@/generation/neighbours';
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

/** Drawings that others have taken the place of. Looking for who else names them takes a while. */
const outdated: string[] = [];
const mostOutdated = 20;

const atRest = Promise.resolve(new Map<string, string>());

/**
 * Outside its view a layers node is the picture of its layers. One page-wide service draws it when the work on them rests, and
 * at once for a run that sends it.
 */
export function startComposites(): () => void {
  let isStopped = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  /** Stacks that were looked at and need no drawing, or can't be drawn. */
  const done = new WeakSet<LayerStack>();
  let drawing = atRest;

  /** Answers the new picture's address. */
  async function draw(nodeId: string, stack: LayerStack): Promise<string | undefined> {
    const projectId = currentProject()?.id;
    const layersDrawn = drawingKey(stack);
    const picture = await flattenLayerStack(stack);
    const saved = await persistImageBlob(picture, { projectId: projectId ?? '', baseName: '分层' });
    if (isStopped || currentProject()?.id !== projectId || peekCanvasReadonly()) return undefined;
    // A later change is drawn in its turn.
    changeWorkbench(nodeId, data =>
      readLayerStack(data)
        ? { localFilePath: undefined, thumbnail: undefined, ...saved, layersDrawn }
        : undefined,
    );
    // So that they show at once when the node is selected.
    for (const { image } of visibleLayers(stack)) void smallPictures.find(image);
    return saved.image;
  }

  /** Answers the pictures that have taken the place of others. */
  async function drawStale() {
    const replaced = new Map<string, string>();
    for (const { id } of openDocument.nodes) {
      if (isStopped || peekCanvasReadonly()) break;
      const data = contentNode(id)?.data;
      const stack = undrawnLayers(data);
      if (!stack || done.has(stack) || stack.status === 'splitting') continue;
      done.add(stack);
      const image = await draw(id, stack).catch(error => log.error('合成图重算失败:', error));
      if (!data?.image || !image) continue;
      replaced.set(data.image, image);
      if (data.layersDrawn) outdated.push(data.image);
    }
    return replaced;
  }

  function drawInTurn() {
    const turn = drawing.then(drawStale);
    drawing = turn;
    void turn.then(() => {
      if (drawing === turn) drawing = atRest;
    });
    return turn;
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
    timer = setTimeout(drawInTurn, layerSelectionStore.getState().layerId ? atWorkMs : settleMs);
  }

  look();
  const stops = [
    openDocument.subscribe('nodes', look),
    // The node's own tools take its picture from now on.
    layerSelectionStore.subscribe((now, before) => before.layerId && !now.layerId && void drawInTurn()),
    connectGenerationNeighbours({
      async drawPictures() {
        // What is being drawn may have changed once more.
        const [before, replaced] = await Promise.all([drawing, drawInTurn()]);
        for (const [address, next] of before) replaced.set(address, replaced.get(next) ?? next);
        return replaced;
      },
    }),
  ];
  return () => {
    isStopped = true;
    clearTimeout(timer);
    for (const stop of stops) stop();
    if (outdated.length >= mostOutdated) void sweepDeletedMedia(outdated.splice(0));
  };
}
