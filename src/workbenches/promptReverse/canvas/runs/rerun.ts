/*
 * Works out how an earlier analysis can be taken up again: which failed film result still holds a
 * checkpoint, what request a retry should send, and whether a new run would profit from saved
 * answers. A retry starts from the result node and finds its source through the first entry of
 * `refNodeIds`; the other two functions start from the source and look for results that point back
 * to it. Nothing here writes to a node.
 */
import { openDocument } from '@/canvas/model/openDocument';
import { resumeHintText } from '@/canvas/model/promptReverse';
import { type CanvasNode, type ContentNode, isContent } from '@/canvas/model/records';
import { contentNode } from '@/canvas/view/results/besideSource';
import { defaultReverseOptions, validateReverseOptions } from '../../config/options';
import {
  knownAddressOf,
  readCheckpoint,
  readReverseResult,
  reusableCheckpoint,
} from '../../model/checkpoint';
import type { PromptReverseOptions, PromptReverseRequest } from '../../records';
import { isReverseResult } from './reverseWork';

/** The newest failed result of a film that can go on from its checkpoint. */
export function findResumableReverseNode(nodes: readonly CanvasNode[], sourceId: string): string | undefined {
  let newest: CanvasNode | undefined;
  // A missing or non-numeric start time counts as 0, so such a node is taken only while none has
  // been found yet. On a tie the node that comes first in the list stays.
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

/** The request that "重试" starts; nothing when the source is gone. */
export function resolveRerunRequest(
  resultId: string,
  nodes: readonly CanvasNode[],
): PromptReverseRequest | undefined {
  const data = nodes.filter(isContent).find(({ id }) => id === resultId)?.data;
  const source = nodes.filter(isContent).find(({ id }) => id === data?.refNodeIds?.[0]);
  if (!data || !source) return undefined;
  const mediaKind = source.data.video ? 'video' : 'image';
  const isFailedFilm = mediaKind === 'video' && data.status === 'error';
  // A failed film may hold both a checkpoint and a stored result, and the checkpoint's options
  // win. `false` and options that don't validate drop out in the flatMap; the defaults apply when
  // nothing is left.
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

/** Whether a new run for a film could reuse paid answers of an earlier one. */
export function wouldGoOn(
  { id, data }: Pick<ContentNode, 'id' | 'data'>,
  options: PromptReverseOptions,
): boolean {
  const { nodes } = openDocument;
  const resultId = findResumableReverseNode(nodes, id);
  const saved = readCheckpoint(contentNode(resultId)?.data.promptReverseCheckpoint);
  const address = knownAddressOf(data.video ?? '', data.sourceUrl, saved);
  return resumeHintText(reusableCheckpoint(saved, address, options)) !== '';
}
