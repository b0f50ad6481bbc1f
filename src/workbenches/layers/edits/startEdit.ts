import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { contentNode } from '@/canvas/view/results/besideSource';
import { errorMessage } from '@/common/errors';
import { toast } from '@/kit/dialogs/toast';
import { drafts } from '@/kit/drafts';
import { toastFailure } from '@/models/errors/waysOut';
import { currentProject, leftOriginProject } from '@/projects/open/openProject';
import { editDraft, type LayerEditRequest } from '../requests';
import { chooseLayerSplitChannel, readLayerSplitSize } from '../split/channel';
import { readBitmap, storePicture } from '../split/pictures';
import { beginLayerTelemetry } from '../split/telemetry';
import { buildLayerSplitToolkit } from '../split/toolkit';
import { layerStackOf } from '../stack/changeLayers';
import { markRepainting } from '../stack/repainting';
import { findLayer } from '../stack/stack';
import { findPainting, wordsOf } from '../work/layerEdit';
import { isLayerNodeBusy, startLayerEditRun } from '../work/layerWork';
import { editLayer, UnfitPaintingError } from './editLayer';

const labels = { repaint: '图层重绘', retext: '改字' };

/** Has a model change one layer. It lands as a version of that layer, and as one step of the node's history. */
export function startLayerEdit(request: LayerEditRequest): void {
  if (isCanvasReadonly()) return;
  const { nodeId, layerId, kind } = request;
  const stack = layerStackOf(nodeId);
  const layer = stack && findLayer(stack, layerId);
  if (isLayerNodeBusy(nodeId) || stack?.status === 'splitting') {
    toast.info('该节点正在处理，请等当前任务结束');
    return;
  }
  if (!layer) {
    toast.error(stack ? '图层已不存在，请刷新后重试' : '该节点没有图层数据');
    return;
  }
  const channel = chooseLayerSplitChannel();
  if (!channel) return;
  const label = labels[kind];
  const projectId = currentProject()?.id;
  const toolkit = buildLayerSplitToolkit({
    channel,
    nodeId,
    imageSize: readLayerSplitSize(),
    entry: `${label}「${layer.name}」(${layerId})`,
  });

  const words = wordsOf(request);
  const draft = editDraft(request);
  const found = findPainting(contentNode(nodeId)?.data, layer, kind);
  const painting = found?.words === words ? found.paintedImage : undefined;
  const edit = {
    name: `「${layer.name}」的${label}`,
    layerId,
    kind,
    words,
    fromImage: layer.image,
    ...(painting && { paintedImage: painting }),
  };

  const started = startLayerEditRun(nodeId, edit, async land => {
    const telemetry = beginLayerTelemetry(nodeId, channel);
    const unmark = markRepainting(nodeId, layerId);
    async function paint(order: { prompt: string; picture: Blob }) {
      if (painting) return readBitmap(painting);
      const painted = await toolkit.generateImage(order);
      await land({ step: 'painted', image: await storePicture(painted) });
      return painted;
    }
    try {
      const edited = await editLayer({ stack, layer, request, toolkit, paint, modelId: channel.modelId });
      const image = await storePicture(edited.picture);
      const version = {
        image,
        kind,
        createdAt: Date.now(),
        prompt: kind === 'retext' ? `改成「${words}」` : words,
      };
      await land({ step: 'edit', layerId, version, fields: edited.fields, layer });
      drafts.remove(draft);
      telemetry.succeed();
      if (!leftOriginProject(projectId)) toast.success(`${label}完成`);
    } catch (error) {
      // One that couldn't be used twice is painted anew.
      await land({ step: 'editFailed', keepsPainting: !painting && !(error instanceof UnfitPaintingError) });
      telemetry.fail(errorMessage(error));
      // Wherever the user is: nothing else tells it.
      toastFailure(`「${layer.name}」${label}失败`, error, true);
    } finally {
      unmark();
      telemetry.end();
    }
  });
  if (started) toast.info(`已提交${label}，预计需要 1～2 分钟`);
}
