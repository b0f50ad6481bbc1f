import { hasNodeMedia } from '@/canvas/model/nodeContent';
import { type CanvasNode, isContent } from '@/canvas/model/records';

export function hasMedia(node: CanvasNode | undefined): boolean {
  return node !== undefined && isContent(node) && hasNodeMedia(node.data);
}

/** A finished result, which can tell how it was made. A text is worked on instead, and a launcher has its own card. */
export function hasGenerationCard(node: CanvasNode | undefined): boolean {
  if (!node || !isContent(node)) return false;
  const { status, modelName, apiModel, mode, nodeKind, configNode, workbenchHost } = node.data;
  const isPlainResult = !nodeKind && !configNode && !workbenchHost && mode !== 'TEXT';
  return isPlainResult && status === 'success' && Boolean(modelName || apiModel);
}
