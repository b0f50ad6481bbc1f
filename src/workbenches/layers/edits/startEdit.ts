import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { errorMessage } from '@/common/errors';
import { toast } from '@/kit/dialogs/toast';
import { humanizeErrorText } from '@/models/errors/errorText';
import { currentProject, leftOriginProject } from '@/projects/open/openProject';
import type { LayerEditRequest } from '../requests';
import { chooseLayerSplitChannel, readLayerSplitSize } from '../split/channel';
import { storePicture } from '../split/pictures';
import { beginLayerTelemetry } from '../split/telemetry';
import { buildLayerSplitToolkit } from '../split/toolkit';
import { layerStackOf } from '../stack/changeLayers';
import { markRepainting } from '../stack/repainting';
import { findLayer } from '../stack/stack';
import { isLayerNodeBusy, startLayerEditRun } from '../work/layerWork';
import { editLayer } from './editLayer';

const labels = { repaint: '图层重绘', retext: '改字' };

/** Has a model change one layer. It lands as a version of that layer, and as one step of the node's history. */
export function startLayerEdit(request: LayerEditRequest): void {
  if (isCanvasReadonly()) return;
  const { nodeId, layerId, kind, prompt, text } = request;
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

  const started = startLayerEditRun(nodeId, `「${layer.name}」的${label}`, async land => {
    const telemetry = beginLayerTelemetry(nodeId, channel);
    const unmark = markRepainting(nodeId, layerId);
    try {
      const edited = await editLayer({ stack, layer, request, toolkit, modelId: channel.modelId });
      const image = await storePicture(edited.picture);
      const version = { image, kind, createdAt: Date.now(), prompt: prompt ?? `改成「${text ?? ''}」` };
      await land({ step: 'edit', layerId, version, fields: edited.fields });
      telemetry.succeed();
      if (!leftOriginProject(projectId)) toast.success(`${label}完成`);
    } catch (error) {
      await land({ step: 'editFailed' });
      telemetry.fail(errorMessage(error));
      // Wherever the user is: nothing else tells it.
      toast.error(`${label}失败：${humanizeErrorText(errorMessage(error))}`);
    } finally {
      unmark();
      telemetry.end();
    }
  });
  if (started) toast.info(`已提交${label}，预计需要 1～2 分钟`);
}
