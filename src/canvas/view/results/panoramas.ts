import { useAuthState } from '@/account/authState';
import { createEmptyPanoramaNodeData } from '@/canvas/model/newNodeData';
import { withoutUndefined } from '@/canvas/model/nodeData';
import type { CanvasNodeData } from '@/canvas/model/records';
import { trimmedText, usableText } from '@/common/texts';
import { sendWindowEvent, type WindowEvents } from '@/common/windowEvents';
import { createRunGuard } from '@/generation/launch/regenerate/runGuard';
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

type SceneRequest = WindowEvents['orvex_generate_panorama_scene'];

/** Asks for the scene that a panorama was made of, in this node. */
export const sceneRequestOf = (nodeId: string, data: CanvasNodeData): SceneRequest =>
  withoutUndefined({
    nodeId,
    userPrompt: trimmedText(data.originalPrompt) || trimmedText(data.prompt),
    model: trimmedText(data.apiModel),
    modelName: usableText(data.modelName),
    panoramaMode: trimmedText(data.panoramaMode),
    aspectRatio: trimmedText(data.panoramaGenerationRatio),
    imageSize: '4K' as const,
    sceneType: usableText(data.panoramaSceneType),
    requestId: `panorama-regenerate-${nodeId}-${Date.now()}`,
    referenceImage: usableText(data.panoramaReferenceImage),
    referenceMode: usableText(data.panoramaReferenceMode),
    referenceName: usableText(data.panoramaReferenceName),
  });

/** The source tells all that its scene was made with. */
const isWhole = ({ userPrompt, model, panoramaMode, aspectRatio }: SceneRequest) =>
  userPrompt !== '' &&
  model !== '' &&
  ['long-strip', 've720'].includes(panoramaMode) &&
  ['2:1', '16:9', '4:1', '21:9', '8:1'].includes(aspectRatio);

const guard = createRunGuard();

export function regeneratePanorama({ sourceNodeId }: WindowEvents['orvex_regenerate_panorama']): void {
  const source = contentNode(sourceNodeId);
  if (source?.data.nodeKind !== 'panorama' || !useAuthState.getState().isAuthenticated) return;
  if (guard.refuseRepeat(sourceNodeId)) return;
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
  const request = id && sceneRequestOf(id, data);
  // The new node listens once it is drawn.
  if (request && isWhole(request))
    setTimeout(() => sendWindowEvent('orvex_generate_panorama_scene', request));
}
