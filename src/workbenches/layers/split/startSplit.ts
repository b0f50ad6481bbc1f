import { createNewNodeId } from '@/canvas/model/commands/ids';
import { fitMediaNodeSize } from '@/canvas/model/mediaSize';
import { withoutUndefined } from '@/canvas/model/nodeData';
import { originalityFromSource } from '@/canvas/model/originality/nodeOriginality';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import type { CanvasNodeData } from '@/canvas/model/records';
import { addBesideSource, contentNode } from '@/canvas/view/results/besideSource';
import { nativeSplitModelId } from '@/generation/catalogue/groups/imageModelLists';
import { measureNodeImage } from '@/generation/results/mediaUrls';
import { toast } from '@/kit/dialogs/toast';
import { drafts } from '@/kit/drafts';
import { getModelConfig } from '@/models/definitions/modelConfigs';
import { changeWorkbench } from '@/projects/nodeWork';
import { currentProject, leftOriginProject } from '@/projects/open/openProject';
import { persistLibraryMedia } from '@/storage/assets/persistMedia';
import { type LayerResplitRequest, type LayerSplitRequest, resplitEntries, splitDraft } from '../requests';
import { layerStackOf } from '../stack/changeLayers';
import type { LayerStack, SplitWish } from '../stack/records';
import { awaitsPictures, findLayer, layersNodeData } from '../stack/stack';
import { fetchAgain, isLayerNodeBusy, type LayerRun, startLayerRun } from '../work/layerWork';
import { beginRun, shownErrorOf } from '../work/outcomes';
import { carryOutSplit } from './carryOut';
import { chooseLayerSplitChannel, type LayerSplitChannel, readLayerSplitSize } from './channel';
import { findLayerTexts } from './findTexts';
import { beginLayerTelemetry, type LayerTelemetry } from './telemetry';
import { buildLayerSplitToolkit } from './toolkit';

/** Tells the user how a run has ended. In another project only the node tells it. */
function tellEnd({ stack, projectId }: LayerRun, telemetry: LayerTelemetry, successText: string) {
  const isHere = !leftOriginProject(projectId);
  const shown = shownErrorOf(stack);
  if (stack.status === 'error') {
    telemetry.fail(stack.errors?.[0] ?? shown);
    if (isHere) toast.error(`分层失败：${shown}`);
  } else if (stack.status === 'partial') {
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

interface SplitOrder {
  nodeId: string;
  channel: LayerSplitChannel;
  wish: SplitWish;
  stack: LayerStack;
  before?: LayerStack;
  entry: string;
  successText: string;
}

function order({ nodeId, channel, wish, stack, before, entry, successText }: SplitOrder) {
  const telemetry = beginLayerTelemetry(nodeId, channel);
  const { imageSize = readLayerSplitSize() } = stack;
  const toolkit = buildLayerSplitToolkit({ channel, nodeId, imageSize, entry });
  startLayerRun(nodeId, {
    stack,
    before,
    work: run => carryOutSplit(run, wish, toolkit),
    onEnd(run) {
      tellEnd(run, telemetry, successText);
      telemetry.end();
      if (wish.mode === 'auto' && run.stack.layers.length > 0)
        findLayerTexts(nodeId, run.projectId, run.stack);
    },
  });
}

function firstWish({ regions, prompt }: LayerSplitRequest): SplitWish {
  if (regions) return { mode: 'one', name: prompt || '选区', prompt, boxes: regions };
  return prompt ? { mode: 'one', name: prompt, prompt } : { mode: 'auto', name: '' };
}

/** Puts a layers node beside the picture and splits into it. */
export async function startLayerSplit(request: LayerSplitRequest): Promise<void> {
  if (isCanvasReadonly()) return;
  const { nodeId: sourceId, imageUrl } = request;
  if (!contentNode(sourceId)) {
    toast.error('源图片节点不存在');
    return;
  }
  const channel = chooseLayerSplitChannel();
  if (!channel) return;
  const projectId = currentProject()?.id;
  const [image, size] = await Promise.all([
    persistLibraryMedia(imageUrl, 'image'),
    measureNodeImage(imageUrl),
  ]);
  const source = contentNode(sourceId);
  if (leftOriginProject(projectId) || !source) return;

  const nodeId = createNewNodeId();
  const stack = beginRun(
    { version: 1, source: { image, ...size }, layers: [], status: 'splitting' },
    readLayerSplitSize(),
  );
  const data: CanvasNodeData = withoutUndefined({
    nodeKind: 'layers' as const,
    image,
    thumbnail: source.data.image === imageUrl ? source.data.thumbnail : undefined,
    prompt: '图片分层',
    apiModel: nativeSplitModelId,
    modelName: getModelConfig(nativeSplitModelId)?.name,
    ...layersNodeData(stack),
    refNodeIds: [sourceId],
  });
  const originality = originalityFromSource(source, data, nodeId) ?? undefined;
  const added = addBesideSource(
    sourceId,
    { ...data, ...(originality && { originality }) },
    { id: nodeId, feature: '分层', size: fitMediaNodeSize(size.width, size.height), select: false },
  );
  if (!added) return;
  for (const part of ['boxes', 'words']) drafts.remove(`${splitDraft(sourceId)}/${part}`);
  const isCustom = request.regions !== undefined || request.prompt !== undefined;
  order({
    nodeId,
    channel,
    stack,
    wish: firstWish(request),
    entry: isCustom ? '自定义拆分（图层分离）' : '首拆（节点工具条）',
    successText: '图层已拆好',
  });
}

/** Splits a layers node anew, or one more layer out of it. */
export function resplitLayers(request: LayerResplitRequest): void {
  if (isCanvasReadonly()) return;
  const { nodeId, mode, entry, name, prompt, bbox, sourceLayerId } = request;
  const before = layerStackOf(nodeId);
  if (isLayerNodeBusy(nodeId) || before?.status === 'splitting') {
    toast.info('该节点正在拆层，请等当前任务结束');
    return;
  }
  if (!before) {
    toast.error('该节点没有图层数据');
    return;
  }
  const layer = sourceLayerId ? findLayer(before, sourceLayerId) : undefined;
  if (sourceLayerId && !layer) {
    toast.error('目标图层已不存在，请重新选择');
    return;
  }
  // What is paid for comes first: a new order would replace it.
  if (entry === 'error-card' && awaitsPictures(before)) {
    fetchAgain(nodeId);
    return;
  }
  const channel = chooseLayerSplitChannel();
  if (!channel) return;

  const stack = beginRun(before, readLayerSplitSize());
  if (!changeWorkbench(nodeId, () => layersNodeData(stack))) return;
  const isWhole = mode === 'auto';
  const label = entry ? resplitEntries[entry] : '未标注入口';
  const target = layer ? `继续拆「${layer.name}」(${layer.id})` : '按需拆一层（以底图为输入）';
  toast.info(isWhole ? '正在重新拆分整张图，预计需要 1～2 分钟' : '正在拆出新图层，预计需要 1～2 分钟');
  order({
    nodeId,
    channel,
    stack,
    before,
    wish: isWhole
      ? { mode, name: '' }
      : withoutUndefined({
          mode,
          name: name ?? prompt ?? '新图层',
          prompt,
          bbox,
          sourceLayerId,
        }),
    entry: `${isWhole ? '整版重拆' : target} · ${label}`,
    successText: isWhole ? '图层已重新拆好' : '新图层已拆好',
  });
}
