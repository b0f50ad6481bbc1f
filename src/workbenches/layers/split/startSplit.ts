/*
 * Starts, repeats and resumes the splitting of a picture into layers. A first split adds a new
 * layers node beside its source, a resplit works on the stack that a node already has, and both
 * write a stack with status 'splitting' to the node before they call `order`. `order` ties one run
 * to its channel, its telemetry and the message at its end. An interrupted split goes through
 * `order` again if its wish and a channel are known; otherwise `goOnWithSplit` only fetches what
 * is still to arrive, or fails the run.
 */
import { createNewNodeId } from '@/canvas/model/commands/ids';
import { asStarted } from '@/canvas/model/commands/unasked';
import { fitMediaNodeSize } from '@/canvas/model/mediaSize';
import { withoutUndefined } from '@/canvas/model/nodeData';
import { originalityFromSource } from '@/canvas/model/originality/nodeOriginality';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import type { CanvasNodeData } from '@/canvas/model/records';
import { addBesideSource, contentNode } from '@/canvas/view/results/besideSource';
import { nativeSplitModelId } from '@/generation/catalogue/groups/imageModelLists';
import { createRunGuard } from '@/generation/launch/regenerate/runGuard';
import { measureNodeImage } from '@/generation/results/mediaUrls';
import { toast } from '@/kit/dialogs/toast';
import { drafts } from '@/kit/drafts';
import { getModelConfig } from '@/models/definitions/modelConfigs';
import { describeUnknownOutcome } from '@/models/transport/failure';
import { changeWorkbench } from '@/projects/nodeWork';
import { currentProject, leftOriginProject } from '@/projects/open/openProject';
import { persistLibraryMedia } from '@/storage/assets/persistMedia';
import {
  boxesDraft,
  type LayerResplitRequest,
  type LayerSplitRequest,
  resplitEntries,
  splitDraft,
} from '../requests';
import { layerStackOf } from '../stack/changeLayers';
import type { LayerStack, SplitWish } from '../stack/records';
import { awaitsPictures, findLayer, layersNodeData } from '../stack/stack';
import { isLayerNodeBusy, type LayerRun, startLayerRun } from '../work/layerWork';
import { beginRun, shownErrorOf } from '../work/outcomes';
import { carryOutSplit } from './carryOut';
import { chooseLayerSplitChannel, type LayerSplitChannel, readLayerSplitSize } from './channel';
import { findLayerTexts } from './findTexts';
import { receiveAnswer } from './receive';
import { beginLayerTelemetry, type LayerTelemetry } from './telemetry';
import { buildLayerSplitToolkit } from './toolkit';

/** Tells the user how a run has ended. If he has opened another project meanwhile, only the node shows it. */
function tellEnd(
  { stack, projectId }: Pick<LayerRun, 'stack' | 'projectId'>,
  telemetry: LayerTelemetry,
  successText: string,
) {
  const isHere = !leftOriginProject(projectId);
  const shown = shownErrorOf(stack);
  if (stack.status === 'error') {
    // Telemetry gets the first raw error where there is one, while the user reads the shown text.
    telemetry.fail(stack.errors?.[0] ?? shown);
    if (isHere) toast.error(`分层失败：${shown}`);
  } else if (stack.status === 'partial') {
    // A partial result counts as a success with a note: of five layers with two failed, partialN
    // is 3.
    telemetry.succeed({
      errorCode: 'PARTIAL_SUCCESS',
      partialN: stack.layers.filter(({ failed }) => !failed).length,
    });
    if (isHere) toast.warning(`部分图层未拆出：${shown}`);
  } else {
    telemetry.succeed();
    if (isHere) toast.success(successText);
  }
}

/**
 * What `order` needs for one run. `before` is the stack that a resplit started from and is absent
 * for a first split; `entry` is a label that goes to the toolkit for its log.
 */
interface SplitOrder {
  nodeId: string;
  channel: LayerSplitChannel;
  wish: SplitWish;
  stack: LayerStack;
  before?: LayerStack;
  entry: string;
  successText: string;
  isResumed?: boolean;
}

/**
 * Returns as soon as the run is started; the result is handled in `onEnd`. The stack must already
 * be on the node, since nothing here writes it there.
 */
function order({ nodeId, channel, wish, stack, before, entry, successText, isResumed }: SplitOrder) {
  const telemetry = beginLayerTelemetry(nodeId, channel);
  // A stack that recorded its picture size keeps it, so a resumed run asks for the same size even
  // if the setting has changed since. The size is part of what identifies an order in the toolkit.
  const { imageSize = readLayerSplitSize() } = stack;
  startLayerRun(nodeId, {
    stack,
    before,
    isResumed,
    isOwnKey: channel.isOwnKey,
    work(run) {
      const { orders } = run;
      return carryOutSplit(run, wish, buildLayerSplitToolkit({ channel, nodeId, orders, imageSize, entry }));
    },
    onEnd(run) {
      // The outcome is reported before the telemetry is closed.
      tellEnd(run, telemetry, successText);
      telemetry.end();
      // Texts are looked for only after a split of the whole picture, and only if it left layers.
      // A single layer taken out by words or boxes skips this.
      if (wish.mode === 'auto' && run.stack.layers.length > 0) findLayerTexts(run);
    },
  });
}

/**
 * Regions decide first: regions with the words 'cat' give one layer named 'cat' with boxes,
 * regions without words one named '选区'. Words alone give one layer named after them, and with
 * neither the whole picture is split.
 */
function firstWish({ regions, prompt }: LayerSplitRequest): SplitWish {
  if (regions) return { mode: 'one', name: prompt || '选区', prompt, boxes: regions };
  return prompt ? { mode: 'one', name: prompt, prompt } : { mode: 'auto', name: '' };
}

/**
 * Shared by all calls and keyed by the source node, so two different pictures can be prepared at
 * the same time.
 */
const guard = createRunGuard();

/** Puts a layers node beside the picture and splits into it. */
export async function startLayerSplit(request: LayerSplitRequest, add = asStarted()): Promise<void> {
  if (isCanvasReadonly()) return;
  const { nodeId: sourceId, imageUrl } = request;
  if (!contentNode(sourceId)) {
    toast.error('源图片节点不存在');
    return;
  }
  const channel = chooseLayerSplitChannel();
  if (!channel) return;
  // Nothing is shown until the picture has been read. An impatient second press would pay twice.
  if (guard.refuseRepeat(sourceId)) return;
  // Noted before the wait, to be compared with the open project after it. No await may come
  // between the refusal above and `whilePreparing`, or a second press could slip through.
  const projectId = currentProject()?.id;
  const [image, size] = await guard.whilePreparing(sourceId, () =>
    Promise.all([persistLibraryMedia(imageUrl, 'image'), measureNodeImage(imageUrl)]),
  );
  // Looked up again, because the node may have been deleted or changed while the picture was being
  // read. In that case, or in another project, the request ends silently before anything is
  // ordered.
  const source = contentNode(sourceId);
  if (leftOriginProject(projectId) || !source) return;

  const nodeId = createNewNodeId();
  const wish = firstWish(request);
  // The source keeps the stored address from `persistLibraryMedia` together with the measured
  // size, not the address that came with the request.
  const stack = beginRun({ version: 1, source: { image, ...size }, layers: [], status: 'splitting' }, wish, {
    imageSize: readLayerSplitSize(),
    modelId: channel.modelId,
  });
  // The thumbnail is taken over only if the source node still shows the requested picture;
  // otherwise it would belong to another one.
  const data: CanvasNodeData = withoutUndefined({
    nodeKind: 'layers' as const,
    image,
    thumbnail: source.data.image === imageUrl ? source.data.thumbnail : undefined,
    prompt: '图片分层',
    apiModel: nativeSplitModelId,
    modelName: getModelConfig(nativeSplitModelId)?.name,
    ...layersNodeData(stack),
    loadingStartedAt: Date.now(),
    refNodeIds: [sourceId],
  });
  const originality = originalityFromSource(source, data, nodeId) ?? undefined;
  // `add` was taken when the request began, so the node is added under that mark although the
  // picture has been awaited since.
  const added = add(() =>
    addBesideSource(
      sourceId,
      { ...data, ...(originality && { originality }) },
      { id: nodeId, feature: '分层', size: fitMediaNodeSize(size.width, size.height), select: false },
    ),
  );
  // Without a node there is nowhere to put layers, so the order is not placed and the drafts below
  // are kept.
  if (!added) return;
  const isCustom = request.regions !== undefined || request.prompt !== undefined;
  // The drawn boxes and typed words have served their purpose once the node exists. A plain split
  // of the whole picture leaves them alone.
  if (isCustom)
    for (const draft of [boxesDraft(sourceId), `${splitDraft(sourceId)}/words`]) drafts.remove(draft);
  order({
    nodeId,
    channel,
    stack,
    wish,
    entry: isCustom ? '自定义拆分（图层分离）' : '首拆（节点工具条）',
    successText: '图层已拆好',
  });
}

/** Splits a layers node anew, or one more layer out of it. */
export function resplitLayers(request: LayerResplitRequest): void {
  if (isCanvasReadonly()) return;
  const { nodeId, mode, entry, name, prompt, bbox, sourceLayerId } = request;
  const before = layerStackOf(nodeId);
  // Refuses both a run at work on this node and a stack that is still stored as 'splitting', as a
  // second run would write to the same layers.
  if (isLayerNodeBusy(nodeId) || before?.status === 'splitting') {
    toast.info('该节点正在拆层，请等当前任务结束');
    return;
  }
  if (!before) {
    toast.error('该节点没有图层数据');
    return;
  }
  // A missing id means that the base picture is split further. An id that is no longer found is
  // refused rather than treated the same way, since that would split a different picture.
  const layer = sourceLayerId ? findLayer(before, sourceLayerId) : undefined;
  if (sourceLayerId && !layer) {
    toast.error('目标图层已不存在，请重新选择');
    return;
  }
  const channel = chooseLayerSplitChannel();
  if (!channel) return;

  // The name falls back to the words, then to '新图层'. Auto mode drops words, box and source layer,
  // as it concerns the whole picture.
  const asked: SplitWish =
    mode === 'auto'
      ? { mode, name: '' }
      : withoutUndefined({ mode, name: name ?? prompt ?? '新图层', prompt, bbox, sourceLayerId });
  // The retry button of a failed split repeats its wish, with the same boxes and words.
  const wish = (entry === 'error-card' && before.wish) || asked;
  // `before` stays as it was and goes along with the order, next to the new stack that the node
  // shows from here on.
  const stack = beginRun(before, wish, { imageSize: readLayerSplitSize(), modelId: channel.modelId });
  // If the node doesn't take the new stack, nothing has been ordered yet and the call ends here.
  if (!changeWorkbench(nodeId, () => layersNodeData(stack))) return;
  const isWhole = wish.mode === 'auto';
  const label = entry ? resplitEntries[entry] : '未标注入口';
  const target = layer ? `继续拆「${layer.name}」(${layer.id})` : '按需拆一层（以底图为输入）';
  toast.info(isWhole ? '正在重新拆分整张图，预计需要 1～2 分钟' : '正在拆出新图层，预计需要 1～2 分钟');
  order({
    nodeId,
    channel,
    stack,
    before,
    wish,
    entry: `${isWhole ? '整版重拆' : target} · ${label}`,
    successText: isWhole ? '图层已重新拆好' : '新图层已拆好',
  });
}

/** Goes on with a split that was interrupted, or fetches the pictures that the node still waits for. */
export function goOnWithSplit(nodeId: string, stack: LayerStack): void {
  // The defaults matter below: without any progress, 0 of 1 counts as unfinished and the run fails
  // with an unknown outcome, while 3 of 3 ends without an error.
  const { status, modelId, wish = stack.arrival?.wish, progress: { done = 0, total = 1 } = {} } = stack;
  const channel = wish && chooseLayerSplitChannel({ isResumed: true, modelId });
  if (wish && channel && status === 'splitting') {
    const successText = '图层已拆好';
    order({ nodeId, channel, stack, wish, entry: '继续上次的拆分', successText, isResumed: true });
    return;
  }
  // This path has no `onEnd`, so it shows no toast and reports no telemetry; the node alone shows
  // how it ended.
  startLayerRun(nodeId, {
    stack,
    isResumed: true,
    async work(run) {
      // A stack that had already ended is first put back to work with the step 'again'. One that
      // is still 'splitting' needs no such step.
      if (status !== 'splitting') await run.land({ step: 'again' });
      if (awaitsPictures(stack)) await receiveAnswer(run);
      else if (done < total) throw new Error(describeUnknownOutcome('拆分被中断，没有收到结果'));
    },
  });
}
