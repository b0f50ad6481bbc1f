import { changeNodes } from '@/canvas/model/commands/changeNodes';
import { mapList } from '@/canvas/model/lists';
import { withoutUndefined } from '@/canvas/model/nodeData';
import { openDocument } from '@/canvas/model/openDocument';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { type CanvasNode, type CanvasNodeData, isContent } from '@/canvas/model/records';
import { workbenchResultFields } from '@/canvas/model/workbenchFields';
import { contentNode } from '@/canvas/view/results/besideSource';
import type { WindowEvents } from '@/common/windowEvents';
import { loadingFields } from '@/generation/launch/generateBatch';
import { startRerun } from '@/generation/launch/regenerate/resetNode';
import { createRunGuard } from '@/generation/launch/regenerate/runGuard';
import type { RunNodeData } from '@/generation/records';
import { runApiTask } from '@/generation/services';
import { toast } from '@/kit/dialogs/toast';
import { getModelConfig } from '@/models/definitions/modelConfigs';
import { buildPanoramaPrompt } from '../prompt/buildPrompt';
import { panoramaModeOf, referenceModeOf, sceneTypeOf, textOf } from '../records';

type SceneRequest = WindowEvents['orvex_generate_panorama_scene'];

const guard = createRunGuard();

const noResult = Object.fromEntries(
  workbenchResultFields.filter(field => /^(panorama|wideImage)/.test(field)).map(field => [field, undefined]),
);

/** Orders a panorama for its node. The run goes on whatever the user does meanwhile, as any other does. */
export function startPanoramaScene(request: SceneRequest): boolean {
  const { nodeId, userPrompt, model, aspectRatio, imageSize } = request;
  const node = contentNode(nodeId);
  if (node?.data.nodeKind !== 'panorama' || !userPrompt.trim() || isCanvasReadonly()) return false;
  const busy = guard.describeBusy(nodeId);
  if (busy) {
    toast.warning(busy);
    return false;
  }
  const panoramaMode = panoramaModeOf(request.panoramaMode);
  const sceneType = sceneTypeOf(request.sceneType);
  const reference = panoramaMode === 've720' ? request.referenceImage : undefined;
  const referenceMode = reference && referenceModeOf(request.referenceMode);
  const record: RunNodeData = {
    mode: 'IMAGE',
    originalPrompt: userPrompt,
    prompt: buildPanoramaPrompt({
      ...{ userPrompt, sceneType, panoramaMode },
      hasReferenceImage: Boolean(reference),
      referenceMode: referenceMode || undefined,
    }),
    apiModel: model,
    modelName: request.modelName ?? getModelConfig(model)?.name,
    taskType: reference ? 'IMG2IMG' : 'TXT2IMG',
    ...{ aspectRatio, imageSize },
  };
  const settings: CanvasNodeData = {
    ...noResult,
    panoramaMode,
    panoramaGenerationRatio: aspectRatio,
    panoramaSceneType: sceneType,
    panoramaReferenceImage: reference,
    panoramaReferenceMode: referenceMode,
    panoramaReferenceName: reference && request.referenceName,
    sourceType: 'generated',
  };
  const now = Date.now();
  const rerun = (other: CanvasNode): CanvasNode =>
    other.id === nodeId && isContent(other)
      ? {
          ...other,
          data: startRerun(other.data, { ...record, ...settings, ...loadingFields(1, now) }, now),
        }
      : other;
  if (!changeNodes(mapList(openDocument.nodes, rerun))) return false;
  const tool = { featureKey: 'tool.panorama' as const, entry: 'panel' };
  const images = reference ? [reference] : [];
  // A failure stands on the node.
  runApiTask(nodeId, nodeId, record, 'IMAGE', images, record.taskType, undefined, tool).catch(() => {});
  return true;
}

/** A failed node takes the next run itself, with all that it was ordered with. */
export function retryPanoramaScene(nodeId: string, data: CanvasNodeData): void {
  startPanoramaScene(
    withoutUndefined({
      nodeId,
      userPrompt: textOf(data.originalPrompt) || textOf(data.prompt),
      model: textOf(data.apiModel),
      modelName: textOf(data.modelName) || undefined,
      panoramaMode: textOf(data.panoramaMode),
      aspectRatio: textOf(data.panoramaGenerationRatio),
      imageSize: '4K',
      sceneType: textOf(data.panoramaSceneType),
      requestId: `panorama-retry-${nodeId}-${Date.now()}`,
      referenceImage: textOf(data.panoramaReferenceImage) || undefined,
      referenceMode: textOf(data.panoramaReferenceMode) || undefined,
      referenceName: textOf(data.panoramaReferenceName) || undefined,
    }),
  );
}
