import { useAuthState } from '@/account/authState';
import { createEmptyPanoramaNodeData } from '@/canvas/model/newNodeData';
import { withoutUndefined } from '@/canvas/model/nodeData';
import type { CanvasNodeData } from '@/canvas/model/records';
import { filledText } from '@/common/texts';
import { sendWindowEvent, type WindowEvents } from '@/common/windowEvents';
import { createRunGuard, tooFastText } from '@/generation/launch/regenerate/runGuard';
import { toast } from '@/kit/dialogs/toast';
import { addBesideSource, contentNode } from './besideSource';
import { panoramaNodeSize } from './imageConversions';

const inheritedFields = [
  'apiModel',
  'modelName',
  'panoramaMode',
  'panoramaGenerationRatio',
  'panoramaSceneType',
  'panoramaReferenceImage',
  'panoramaReferenceMode',
  'panoramaReferenceName',
];

const oneOf = (value: unknown, ...allowed: string[]) => allowed.find(text => text === value);

/** Nothing when the source doesn't tell all that the scene was made with. */
function sceneRequest(
  nodeId: string,
  data: CanvasNodeData,
): WindowEvents['orvex_generate_panorama_scene'] | undefined {
  const userPrompt = data.originalPrompt?.trim() || data.prompt?.trim();
  const panoramaMode = oneOf(data.panoramaMode, 'long-strip', 've720');
  const aspectRatio = oneOf(data.panoramaGenerationRatio, '2:1', '16:9', '4:1', '21:9', '8:1');
  if (!userPrompt || !panoramaMode || !aspectRatio || !data.apiModel) return undefined;
  return withoutUndefined({
    nodeId,
    userPrompt,
    panoramaMode,
    aspectRatio,
    model: data.apiModel,
    modelName: filledText(data.modelName),
    sceneType: oneOf(data.panoramaSceneType, 'interior', 'exterior') ?? 'auto',
    imageSize: '4K',
    requestId: `panorama-regenerate-${nodeId}-${Date.now()}`,
    ...(panoramaMode === 've720' && {
      referenceImage: filledText(data.panoramaReferenceImage),
      referenceName: filledText(data.panoramaReferenceName),
      referenceMode: oneOf(data.panoramaReferenceMode, 'scene-extend', 'style-guide'),
    }),
  });
}

const guard = createRunGuard();

export function regeneratePanorama({ sourceNodeId }: WindowEvents['orvex_regenerate_panorama']): void {
  const source = contentNode(sourceNodeId);
  if (source?.data.nodeKind !== 'panorama' || !useAuthState.getState().isAuthenticated) return;
  if (!guard.passThrottle(sourceNodeId)) {
    toast.warning(tooFastText, { duration: 1000, position: 'center' });
    return;
  }
  const { data, width = panoramaNodeSize.width, height = panoramaNodeSize.height } = source;
  const prompt = data.originalPrompt || data.prompt || '';
  const inherited = withoutUndefined(Object.fromEntries(inheritedFields.map(field => [field, data[field]])));
  const id = addBesideSource(
    sourceNodeId,
    {
      ...createEmptyPanoramaNodeData(),
      ...inherited,
      prompt,
      originalPrompt: prompt,
      sourceNodeId,
      sourceType: 'generated',
    },
    { feature: '全景重绘', size: { width, height } },
  );
  const request = id && sceneRequest(id, data);
  // The new node listens once it is drawn.
  if (request) setTimeout(() => sendWindowEvent('orvex_generate_panorama_scene', request));
}
