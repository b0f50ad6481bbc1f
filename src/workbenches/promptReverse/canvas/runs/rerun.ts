import { promptReverseViewMode } from '@/canvas/model/promptReverse';
import { type CanvasNode, type CanvasNodeData, isContent } from '@/canvas/model/records';
import { defaultReverseOptions, validateReverseOptions } from '../../config/options';
import { readCheckpoint, readReverseResult } from '../../model/checkpoint';
import type { PromptReverseRequest } from '../../records';

export const isReverseResult = ({ mode, viewModeName }: CanvasNodeData): boolean =>
  mode === 'TEXT' && viewModeName === promptReverseViewMode;

/** The newest failed result of a film that can go on from its checkpoint. */
export function findResumableReverseNode(nodes: readonly CanvasNode[], sourceId: string): string | undefined {
  let newest: CanvasNode | undefined;
  const startOf = (node: CanvasNode | undefined) => Number(node?.data.loadingStartedAt) || 0;
  for (const node of nodes) {
    const canGoOn =
      isContent(node) &&
      isReverseResult(node.data) &&
      node.data.status === 'error' &&
      typeof node.data.promptReverseCheckpoint === 'string' &&
      node.data.refNodeIds?.[0] === sourceId;
    if (canGoOn && (!newest || startOf(node) > startOf(newest))) newest = node;
  }
  return newest?.id;
}

/** What "重试" starts; nothing when the source is gone. */
export function resolveRerunRequest(
  resultId: string,
  nodes: readonly CanvasNode[],
): PromptReverseRequest | undefined {
  const data = nodes.filter(isContent).find(({ id }) => id === resultId)?.data;
  const source = nodes.filter(isContent).find(({ id }) => id === data?.refNodeIds?.[0]);
  if (!data || !source) return undefined;
  const mediaKind = source.data.video ? 'video' : 'image';
  const isFailedFilm = mediaKind === 'video' && data.status === 'error';
  const kept = [
    isFailedFilm && readCheckpoint(data.promptReverseCheckpoint)?.options,
    readReverseResult(data.promptReverse)?.options,
  ];
  const [options = defaultReverseOptions(mediaKind)] = kept.flatMap(
    given => validateReverseOptions(mediaKind, given) ?? [],
  );
  return {
    nodeId: source.id,
    mediaKind,
    options,
    ...(isFailedFilm && { resumeNodeId: resultId, entry: 'error-card' }),
  };
}
