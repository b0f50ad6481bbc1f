/*
 * Judges by a node's data whether it holds a finished medium that was generated here.
 */
import { resolveNodeOriginality } from '@/canvas/model/originality/nodeOriginality';
import { type CanvasNode, type CanvasNodeData, isContent } from '@/canvas/model/records';

const hasMedium = ({ image, images, video, audio }: CanvasNodeData) =>
  Boolean(image || images?.length || video || audio);

/** Whether a node's medium was made here: no other can be published. */
export function isGeneratedResult(node: CanvasNode): boolean {
  if (!isContent(node) || !hasMedium(node.data)) return false;
  const { status, fromTemplate, taskId, taskType, paramsSummary, sourceType } = node.data;
  const isGenerated = resolveNodeOriginality(node)?.origin === 'generated';
  // A node without a status counts as done only if its originality says it was generated; a status
  // such as 'error' rules it out whatever else is recorded.
  const isDone = status === 'success' || (status === undefined && isGenerated);
  const isMadeHere =
    fromTemplate || taskId || taskType || paramsSummary || sourceType === 'generated' || isGenerated;
  return isDone && Boolean(isMadeHere);
}
