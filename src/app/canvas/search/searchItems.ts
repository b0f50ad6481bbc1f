/*
 * Turns canvas nodes into flat search items and filters them. Groups and content nodes get the
 * same shape, so the dialog needs to tell them apart only when one is chosen. The filter keeps the
 * order of the nodes.
 */
import { readablePromptText } from '@/canvas/model/mentions/parseMentions';
import { nodeKindFacts } from '@/canvas/model/nodeKinds';
import { getNodeCanvasName } from '@/canvas/model/nodeNames';
import { type CanvasNode, type CanvasNodeData, isContent } from '@/canvas/model/records';
import { isHiddenRetouchDraft } from '@/canvas/model/retouchDrafts';
import { getMentionMedia } from '@/canvas/view/mentions/mentionMedia';
import { containsQuery, trimmedText } from '@/common/texts';
import { readNodePromptText } from '@/generation/prompt/workbenchPrompt';

export type SearchKind = 'image' | 'video' | 'audio' | 'text' | 'grp' | 'failed' | 'other';

export interface NodeSearchItem {
  nodeId: string;
  kind: SearchKind;
  name: string;
  prompt: string;
  /** What its last run was made from, with the connected texts. */
  sentPrompt?: string;
  thumb?: string;
  isGroup: boolean;
}

/**
 * The order of the checks decides: a failed image is "failed" and no longer "image", and a
 * declared node kind comes before the media. A config node in text mode stays "other".
 */
function kindOf(data: CanvasNodeData): SearchKind {
  if (data.status === 'error') return 'failed';
  if (data.nodeKind) return nodeKindFacts(data)?.searchedAs ?? 'other';
  const { kind } = getMentionMedia(data);
  return kind === 'other' && !data.configNode && data.mode === 'TEXT' ? 'text' : kind;
}

function itemOf(node: CanvasNode): NodeSearchItem {
  const nodeId = node.id;
  if (!isContent(node)) {
    // A blank label falls back to the default name, which the query can then match.
    return { nodeId, kind: 'grp', name: trimmedText(node.data.label) || '分组', prompt: '', isGroup: true };
  }
  const { data } = node;
  // A content node carries two texts: the prompt as it reads now, and the one in data.prompt. The
  // query looks in both, so a node is still found by the older words after its draft has changed.
  const { imageUrl, videoUrl } = getMentionMedia(data);
  return {
    nodeId,
    kind: kindOf(data),
    // What stands above the node on the canvas is what the user types.
    name: getNodeCanvasName(data),
    prompt: readablePromptText(trimmedText(readNodePromptText(data) || data.prompt)),
    sentPrompt: readablePromptText(trimmedText(data.prompt)),
    thumb: imageUrl ?? videoUrl,
    isGroup: false,
  };
}

export function listSearchItems(nodes: readonly CanvasNode[]): NodeSearchItem[] {
  return nodes.filter(node => !isHiddenRetouchDraft(node)).map(itemOf);
}

export function filterSearchItems(items: readonly NodeSearchItem[], kind: SearchKind | 'all', query: string) {
  return items.filter(
    item =>
      (kind === 'all' || item.kind === kind) &&
      containsQuery([item.name, item.prompt, item.sentPrompt], query),
  );
}
