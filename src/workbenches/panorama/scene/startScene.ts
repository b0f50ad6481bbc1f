/*
 * Checks an order for a panorama, writes the run and its settings to the node, and starts the
 * image task. The checks come first, so a refused order leaves the node as it was. The node is
 * changed before the task starts, and the task reports to that same node. When a picture has
 * arrived there, followPanoramaResults turns it into the panorama. A retry rebuilds the request
 * from the node's data and takes the same path.
 */
import { changeNodes } from '@/canvas/model/commands/changeNodes';
import { clearedFields } from '@/canvas/model/nodeFields';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import type { CanvasNodeData } from '@/canvas/model/records';
import { contentNode } from '@/canvas/view/results/besideSource';
import { sceneRequestOf } from '@/canvas/view/results/panoramas';
import type { WindowEvents } from '@/common/windowEvents';
import { refuseMissingKey } from '@/generation/launch/missingKey';
import { nodesWithRun } from '@/generation/launch/regenerate/resetNode';
import { createRunGuard } from '@/generation/launch/regenerate/runGuard';
import type { RunNodeData } from '@/generation/records';
import { runApiTask } from '@/generation/services';
import { toast } from '@/kit/dialogs/toast';
import { getModelConfig } from '@/models/definitions/modelConfigs';
import { buildPanoramaPrompt } from '../prompt/buildPrompt';
import { panoramaModeOf, referenceModeOf, sceneTypeOf } from '../records';

type SceneRequest = WindowEvents['orvex_generate_panorama_scene'];

/**
 * One guard serves all orders of this module, so it must not be created per call.
 */
const guard = createRunGuard();

/** Orders a panorama for its node. The run goes on whatever the user does meanwhile. */
export function startPanoramaScene(request: SceneRequest): boolean {
  const { nodeId, userPrompt, model, aspectRatio, imageSize } = request;
  const node = contentNode(nodeId);
  // These cases end without a message, unlike a busy node, which shows a warning. A prompt of
  // blanks counts as empty.
  if (node?.data.nodeKind !== 'panorama' || !userPrompt.trim() || isCanvasReadonly()) return false;
  const busy = guard.describeBusy(nodeId);
  if (busy) {
    toast.warning(busy);
    return false;
  }
  if (refuseMissingKey(model, 'IMAGE')) return false;
  const panoramaMode = panoramaModeOf(request.panoramaMode);
  const sceneType = sceneTypeOf(request.sceneType);
  // Only the 360° mode takes a reference. In the long-strip mode it is dropped here, and with it
  // go its mode, its name and the input image, so the task becomes TXT2IMG.
  const reference = panoramaMode === 've720' ? request.referenceImage : undefined;
  const referenceMode = reference && referenceModeOf(request.referenceMode);
  const record: RunNodeData = {
    mode: 'IMAGE',
    originalPrompt: userPrompt,
    prompt: buildPanoramaPrompt({
      userPrompt,
      sceneType,
      panoramaMode,
      hasReferenceImage: Boolean(reference),
      referenceMode: referenceMode || undefined,
    }),
    apiModel: model,
    modelName: request.modelName ?? getModelConfig(model)?.name,
    taskType: reference ? 'IMG2IMG' : 'TXT2IMG',
    aspectRatio,
    imageSize,
  };
  // The cleared fields must come first, since the settings after them would otherwise be wiped.
  const settings: CanvasNodeData = {
    ...clearedFields('scene'),
    panoramaMode,
    panoramaGenerationRatio: aspectRatio,
    panoramaSceneType: sceneType,
    panoramaReferenceImage: reference,
    panoramaReferenceMode: referenceMode,
    panoramaReferenceName: reference && request.referenceName,
    sourceType: 'generated',
  };
  // Record and settings go in as one change. If that is refused, no task starts, so no run exists
  // without its node.
  if (!changeNodes(nodesWithRun(nodeId, { ...record, ...settings }))) return false;
  const tool = { featureKey: 'tool.panorama' as const, entry: 'panel' };
  const images = reference ? [reference] : [];
  // A failure stands on the node.
  runApiTask({ resultId: nodeId, data: record, images, tool }).catch(() => {});
  // True means that the run has started. Its outcome isn't awaited.
  return true;
}

/** Repeats a failed order in the same node, with the same settings. */
export const retryPanoramaScene = (nodeId: string, data: CanvasNodeData) =>
  void startPanoramaScene(sceneRequestOf(nodeId, data));
