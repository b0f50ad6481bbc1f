import { isUsableText } from '@/canvas/model/nodeContent';
import { withoutUndefined } from '@/canvas/model/nodeData';
import {
  type CanvasConnection,
  type CanvasNode,
  type CanvasNodeData,
  isContent,
} from '@/canvas/model/records';
import { modeParamNames } from '@/generation/launch/modeParams';
import {
  type ChainAsset,
  type ChainMode,
  type ChainNodeData,
  type ChainOutput,
  copiedFields,
  maxChainNodes,
  type RecipeChain,
} from './records';

const texts = (list: unknown) => (Array.isArray(list) ? list.filter(isUsableText) : []);
const textOf = (value: unknown) => (isUsableText(value) ? value : undefined);
const contentOf = (node: CanvasNode): CanvasNodeData => (isContent(node) ? node.data : {});

/** The names under which a run's settings stand in `params`. */
export const paramNames = (mode: ChainMode): string[] =>
  ['taskType', ...modeParamNames(mode)].filter(name => !(copiedFields as readonly string[]).includes(name));

function outputOf(data: CanvasNodeData): ChainOutput | undefined {
  const images = texts(data.images);
  const output = withoutUndefined({
    image: textOf(data.image),
    images: images.length ? images : undefined,
    video: textOf(data.video),
    audio: textOf(data.audio) ?? textOf(data.audioUrl),
  });
  if (Object.keys(output).length === 0) return undefined;
  return withoutUndefined({ ...output, thumbnail: textOf(data.thumbnail) });
}

function paramsOf(data: CanvasNodeData): ChainNodeData['params'] {
  const found = paramNames(data.mode ?? 'IMAGE').filter(name => data[name] !== undefined);
  return found.length
    ? (Object.fromEntries(found.map(name => [name, data[name]])) as ChainNodeData['params'])
    : undefined;
}

function chainData(data: CanvasNodeData): ChainNodeData {
  const refImages = texts(data.refImages);
  const references = Array.isArray(data.references)
    ? data.references.map(({ nodeId, imageUrl, url, role, referenceName }) =>
        withoutUndefined({
          nodeId: textOf(nodeId),
          role: textOf(role) ?? textOf(referenceName),
          url: textOf(imageUrl) ?? textOf(url),
        }),
      )
    : undefined;
  return withoutUndefined({
    ...Object.fromEntries(['name', ...copiedFields].map(field => [field, data[field]])),
    params: paramsOf(data),
    refImages: refImages.length ? refImages : undefined,
    references,
    output: outputOf(data),
  });
}

/** Every medium of a node that travels with its chain. */
function assetsOf(nodeId: string, { output, refImages = [] }: ChainNodeData, hash?: string): ChainAsset[] {
  const { image, images = [], video, audio } = output ?? {};
  return [
    ...texts([image, ...images, video, audio]).map(cosUrl =>
      withoutUndefined({ role: 'output' as const, nodeId, cosUrl, hash }),
    ),
    ...refImages.map(cosUrl => ({ role: 'ref' as const, nodeId, cosUrl })),
  ];
}

/** The nodes that feed one directly, each once. */
function upstreamOf(root: CanvasNode, connections: readonly CanvasConnection[]): string[] {
  const { refNodeIds = [], references = [] } = contentOf(root);
  return [
    ...refNodeIds,
    ...references.flatMap(({ nodeId }) => nodeId || []),
    ...connections.filter(({ target }) => target === root.id).map(({ source }) => source),
  ];
}

/** A node and what feeds it, ready to leave its canvas. */
export function serializeChain(
  rootNodeId: string,
  nodes: readonly CanvasNode[],
  connections: readonly CanvasConnection[],
): RecipeChain {
  const byId = new Map(nodes.map(node => [node.id, node]));
  const root = byId.get(rootNodeId);
  if (!root) throw new Error(`serializeChain: root 节点不存在 ${rootNodeId}`);
  const taken = [...new Set([rootNodeId, ...upstreamOf(root, connections)])]
    .flatMap(id => byId.get(id) ?? [])
    .slice(0, maxChainNodes);
  const ids = new Set(taken.map(({ id }) => id));
  const chainNodes = taken.map(node => {
    const data = contentOf(node);
    return {
      id: node.id,
      type: node.type,
      ...(data.mode && { mode: data.mode }),
      position: {
        x: (node.position?.x ?? 0) - (root.position?.x ?? 0),
        y: (node.position?.y ?? 0) - (root.position?.y ?? 0),
      },
      data: chainData(data),
    };
  });
  return {
    version: 1,
    rootNodeId,
    mode: contentOf(root).mode ?? 'IMAGE',
    nodes: chainNodes,
    connections: connections
      .filter(({ source, target }) => ids.has(source) && ids.has(target))
      .map(({ source, target, sourceHandle = null, targetHandle = null }) => ({
        source,
        target,
        sourceHandle,
        targetHandle,
      })),
    assets: chainNodes.flatMap(({ id, data }, at) =>
      assetsOf(id, data, textOf(contentOf(taken[at] as CanvasNode).hash)),
    ),
  };
}
