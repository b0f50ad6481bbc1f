import { nodeImageKey } from '@/canvas/model/mentions/canvasItems';
import type { MentionedAsset } from '@/canvas/model/mentions/records';
import { withoutUndefined } from '@/canvas/model/nodeData';
import { nodesById } from '@/canvas/model/nodeIndex';
import { type CanvasNode, type FocusCrop, isContent, isGroup } from '@/canvas/model/records';
import { distinctIds } from '../../prompt/templateIds';
import { expandSource } from './collectReferences';
import type { ImageReference, MediaEntry } from './records';

/** A crop comes after the image that it was cut from, so that the model sees the detail in its place. */
export function expandMentionedAssetReferences(assets: readonly FocusCrop[]): ImageReference[] {
  return assets.flatMap(
    ({ imageUrl, displayName, sourceNodeId: nodeId, sourceImageUrl }): ImageReference[] => {
      const asset: ImageReference = { source: 'asset', imageUrl, displayName, referenceName: displayName };
      if (!nodeId || !sourceImageUrl) return [asset];
      const name = `${displayName}（原图）`;
      return [
        { source: 'canvas-node', nodeId, imageUrl: sourceImageUrl, displayName: name, referenceName: name },
        asset,
      ];
    },
  );
}

const isImageMention = ({ kind, imageUrl }: MentionedAsset) =>
  Boolean(imageUrl) && kind !== 'video' && kind !== 'audio';

export function referencesFromMentions(mentioned: readonly MentionedAsset[]): ImageReference[] {
  return mentioned
    .filter(isImageMention)
    .map(({ name, assetId, nodeId, imageIndex, imageUrl = '', ...asset }) =>
      withoutUndefined({
        source: asset.source === 'canvas-node-image' ? 'canvas-node' : 'asset',
        assetId,
        mentionName: name,
        referenceName: asset.referenceName || name,
        nodeId,
        imageIndex,
        imageUrl,
        displayName: asset.displayName || name,
      }),
    );
}

/** The reference images of a run: those of the strip in its order, then the mentioned ones; no image twice. */
export function mergeReferenceImages(
  ordered: readonly ImageReference[],
  mentioned: readonly MentionedAsset[],
): ImageReference[] {
  const onCanvas = mentioned.filter(asset => asset.source === 'canvas-node-image' && asset.imageUrl);
  const merged = new Map<string, ImageReference>();
  const covered = new Set<string | undefined>();
  for (const item of ordered) {
    const key = item.nodeId && nodeImageKey(item.nodeId, item.imageIndex ?? 0);
    const match =
      onCanvas.find(({ assetId }) => assetId === item.assetId) ??
      onCanvas.find(({ assetId }) => assetId === key) ??
      onCanvas.find(({ imageUrl }) => imageUrl === item.imageUrl);
    covered.add(match?.assetId);
    if (!item.imageUrl || merged.has(item.imageUrl)) continue;
    // Field by field: the strip's items carry more than a node should keep.
    const reference: ImageReference = {
      source: item.source,
      imageUrl: item.imageUrl,
      nodeId: item.nodeId,
      imageIndex: item.imageIndex,
      assetId: match?.assetId || item.assetId,
      mentionName: match?.name || item.mentionName,
      referenceName:
        match?.referenceName || item.referenceName || match?.name || item.mentionName || item.displayName,
      displayName: match?.displayName || item.displayName,
    };
    merged.set(item.imageUrl, withoutUndefined(reference));
  }
  for (const reference of referencesFromMentions(mentioned)) {
    if (!covered.has(reference.assetId) && !merged.has(reference.imageUrl))
      merged.set(reference.imageUrl, reference);
  }
  return [...merged.values()];
}

/** The reference videos or audios of a run. Those without a node come last, which keeps the list of node ids parallel. */
export function mergeMediaEntries(
  kind: 'video' | 'audio',
  entries: readonly MediaEntry[],
  mentioned: readonly MentionedAsset[],
  nodes: readonly CanvasNode[],
): MediaEntry[] {
  const fromMentions = mentioned
    .filter(asset => asset.kind === kind)
    .map(({ nodeId, ...asset }) => {
      const node = nodesById(nodes).get(nodeId ?? '');
      return {
        nodeId: node?.id,
        url: (node && isContent(node) && node.data[kind]) || asset[`${kind}Url`] || '',
      };
    });
  const all = [...entries, ...fromMentions];
  const distinct = all.filter(({ url }, index) => url && all.findIndex(other => other.url === url) === index);
  return [...distinct.filter(({ nodeId }) => nodeId), ...distinct.filter(({ nodeId }) => !nodeId)];
}

export interface RunSources {
  /** The nodes whose media go into the run. */
  referenceNodeIds: readonly string[];
  promptSourceNodeIds?: readonly string[];
  /** The regions among them. Each is sent only while the node that it was framed on is connected. */
  focusCrops?: readonly FocusCrop[];
  /** The nodes that the user has selected or connected, in their order, groups among them. */
  candidateSourceIds: readonly string[];
}

/**
 * The nodes from which a result is connected, in the order in which they were sent: its card counts them by that. A fold
 * stack stands for those of its cards that were used, and a group for its members, unless some of them were left out.
 */
export function orderRunSourceIds(sources: RunSources, nodes: readonly CanvasNode[]): string[] {
  const byId = nodesById(nodes);
  const framedOn = sources.focusCrops?.map(crop => crop.sourceNodeId);
  const used = distinctIds(sources.referenceNodeIds, sources.promptSourceNodeIds, framedOn);
  const standIns = new Map<string, string>();
  for (const source of sources.candidateSourceIds.flatMap(id => byId.get(id) ?? [])) {
    const members = expandSource(source, nodes, true);
    if (isGroup(source) && members.some(({ id }) => !used.includes(id))) continue;
    for (const { id } of members) if (!standIns.has(id)) standIns.set(id, source.id);
  }
  return distinctIds(used.map(id => standIns.get(id) ?? id)).filter(id => byId.has(id));
}
