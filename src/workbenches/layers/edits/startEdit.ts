import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { contentNode } from '@/canvas/view/results/besideSource';
import { errorMessage } from '@/common/errors';
import { toast } from '@/kit/dialogs/toast';
import { drafts } from '@/kit/drafts';
import { humanizeErrorText } from '@/models/errors/errorText';
import { describeUnknownOutcome } from '@/models/transport/failure';
import { orderBook } from '@/orders/services';
import { changeWorkbench } from '@/projects/nodeWork';
import { currentProject, leftOriginProject } from '@/projects/open/openProject';
import { editDraft, type LayerEditRequest } from '../requests';
import { chooseLayerSplitChannel, readLayerSplitSize } from '../split/channel';
import { beginLayerTelemetry } from '../split/telemetry';
import { buildLayerSplitToolkit } from '../split/toolkit';
import { layerStackOf } from '../stack/changeLayers';
import { markRepainting } from '../stack/repainting';
import { findLayer } from '../stack/stack';
import { findPainting, type LayerEdit, wordsOf } from '../work/layerEdit';
import {
  editPart,
  failedEdit,
  isLayerNodeBusy,
  LostPictureError,
  startLayerEditRun,
  UselessAnswerError,
} from '../work/layerWork';
import { editLayer } from './editLayer';

const labels = { repaint: '图层重绘', retext: '改字' };

/**
 * Has a model change one layer. The result becomes a version of that layer, and one step of the node's history. Answers
 * whether the edit has started.
 */
export function startLayerEdit(
  request: LayerEditRequest,
  begun?: Pick<LayerEdit, 'modelId' | 'imageSize'>,
): boolean {
  const isResumed = begun !== undefined;
  if (isCanvasReadonly()) return false;
  const { nodeId, layerId, kind } = request;
  const stack = layerStackOf(nodeId);
  const layer = stack && findLayer(stack, layerId);
  if (isLayerNodeBusy(nodeId) || stack?.status === 'splitting') {
    toast.info('该节点正在处理，请等当前任务结束');
    return false;
  }
  if (!layer) {
    toast.error(stack ? '图层已不存在，请刷新后重试' : '该节点没有图层数据');
    return false;
  }
  const channel = chooseLayerSplitChannel({ isResumed, modelId: begun?.modelId });
  if (!channel) return false;
  const { modelId, isOwnKey } = channel;
  const { imageSize = readLayerSplitSize() } = begun ?? {};
  const label = labels[kind];
  const projectId = currentProject()?.id;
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
    modelId,
    imageSize,
    ...(painting && { paintedImage: painting }),
  };

  const started = startLayerEditRun(nodeId, edit, { isOwnKey, isResumed }, async (land, pay) => {
    const telemetry = beginLayerTelemetry(nodeId, channel);
    const unmark = markRepainting(nodeId, layerId);
    try {
      await pay(async orders => {
        const toolkit = buildLayerSplitToolkit({
          channel,
          nodeId,
          orders,
          imageSize,
          entry: `${label}「${layer.name}」(${layerId})`,
        });
        async function paint(order: { prompt: string; picture: Blob }) {
          if (painting) return painting;
          // The order is known by these words, not by its picture: other layers may have been moved since.
          const wanted = JSON.stringify([kind, words, edit.fromImage]);
          const image = await toolkit.generateImage({ ...order, wanted });
          await land({ step: 'painted', image });
          return image;
        }
        const { image, fields } = await editLayer({ stack, layer, request, toolkit, orders, paint, modelId });
        const prompt = kind === 'retext' ? `改成「${words}」` : words;
        const version = { image, kind, createdAt: Date.now(), prompt };
        await land({ step: 'edit', layerId, version, fields, layer });
      });
      // The user may have typed his next wish already.
      if (drafts.read(draft, '').trim() === words.trim()) drafts.remove(draft);
      telemetry.succeed();
      if (!leftOriginProject(projectId)) toast.success(`${label}完成`);
    } catch (error) {
      const reason = humanizeErrorText(error) || '请稍后重试';
      const keepsPainting = !(error instanceof UselessAnswerError) || error instanceof LostPictureError;
      await land({ step: 'editFailed', keepsPainting, reason });
      telemetry.fail(errorMessage(error));
      toast.failure(`「${layer.name}」${label}失败`, error);
    } finally {
      unmark();
      telemetry.end();
    }
  });
  if (started && !isResumed) toast.info(`已提交${label}，预计需要 1～2 分钟`);
  return started !== undefined;
}

/** Goes on with an interrupted edit, if this device has begun it. Otherwise the edit counts as failed. */
export async function goOnWithEdit(nodeId: string, edit: LayerEdit): Promise<void> {
  const { layerId, kind, words, paintedImage } = edit;
  const place = { projectId: currentProject()?.id, id: nodeId, part: editPart(layerId) };
  const request = { nodeId, layerId, kind, ...(kind === 'retext' ? { text: words } : { prompt: words }) };
  const isBegun = await orderBook.isBegun(place);
  // This function is called often: another call may have gone on with the edit meanwhile.
  if (isLayerNodeBusy(nodeId) || (isBegun && startLayerEdit(request, edit))) return;
  const reason = paintedImage
    ? '在抠图时被中断。画好的图已保存，再次提交会接着做'
    : describeUnknownOutcome('被中断，没有收到结果');
  changeWorkbench(nodeId, data => failedEdit(data, { keepsPainting: true, reason }));
}
