import { readablePromptText } from '@/canvas/model/mentions/parseMentions';
import { openDocument } from '@/canvas/model/openDocument';
import { isShownAsCopied, originalIdOf } from '@/canvas/model/originality/nodeOriginality';
import { recordedNodeIds, recordedPictures } from '@/canvas/model/recordedReferences';
import type { CanvasNodeData } from '@/canvas/model/records';
import { isUsableText } from '@/common/texts';
import { sentReferences } from '../launch/references/sentReferences';
import { referencedNodeIds } from '../plan/record';
import type { RunWish } from '../plan/records';
import { planNode, wishOfNode } from '../plan/wishOfNode';
import { nameReferences } from '../plan/words';
import { splitFlags } from '../prompt/joinPromptParts';
import { isSamePicture } from '../results/samePicture';
import { isFromWordsAlone } from '../rules/inferTaskType';
import { getNodeMode } from '../rules/nodeModels';
import { feedersOf } from './executeGroupRun';

/** Words that have been run in the card since have made a result of their own, beside this one. */
const isUnusedDraft = ({ draftPrompt, originalPrompt = '' }: CanvasNodeData) =>
  isUsableText(draftPrompt) &&
  [originalPrompt, ...openDocument.nodes.map(({ data }) => String(data.originalPrompt ?? ''))].every(
    words => readablePromptText(words) !== readablePromptText(draftPrompt),
  );

/** Whether the prompt of a run has the words of this text, as its model read them. */
function hasWordsOf(text: NonNullable<RunWish['texts']>[number], prompt: string, wish: RunWish): boolean {
  const { references, mentionedAssets } = sentReferences(wish, openDocument.nodes);
  const { words } = sentReferences({ ...wish, words: '', shots: [], texts: [text] }, openDocument.nodes);
  const [written] = splitFlags(wish.modelId, nameReferences(words, references, mentionedAssets).text);
  return ['\n', ' ', ', '].some(end => `${prompt}\n`.includes(written + end));
}

/**
 * Whether a node's card asks for something else than its result was made from: a reference or a text has come, or the words
 * have changed. What was only taken off tells nothing: its work is done.
 */
function asksForAnother(nodeId: string): boolean {
  const data = openDocument.node(nodeId)?.data as CanvasNodeData;
  const { prompt = '', promptSourceNodeIds = [], places, taskType } = data;
  const wish = wishOfNode(nodeId, { ...data, draftPrompt: undefined }, openDocument);
  const { references } = sentReferences(wish, openDocument.nodes);
  const known = recordedNodeIds(data);
  const given = recordedPictures(data);
  // The same picture may come from another node now.
  const images = references.images.filter(
    image => !given.some(({ imageUrl }) => isSamePicture(imageUrl, image.imageUrl)),
  );
  // Whatever is connected after a run gives the node places of its own.
  const isConnectedSince = places !== undefined;
  // The recipe of a film may not say from which films that was made.
  const knowsReferences = known.length > 0 || isFromWordsAlone(taskType);
  return (
    isUnusedDraft(data) ||
    (isConnectedSince &&
      knowsReferences &&
      referencedNodeIds({ ...references, images }).some(id => !known.includes(id))) ||
    wish.texts
      .filter(({ id }) => isConnectedSince || promptSourceNodeIds.includes(id))
      .some(text => !hasWordsOf(text, prompt, wish))
  );
}

/** Whether a picture or film shows what is no longer asked for. One that a tool has made shows what it was made from. */
export function isOutdated(nodeId: string): boolean {
  const shown = new Set([nodeId]);
  // This goes on through those that it adds.
  for (const id of shown) {
    const data = openDocument.node(id)?.data as CanvasNodeData;
    const isPicture = ['IMAGE', 'VIDEO'].includes(getNodeMode(data));
    if (!isPicture || data.nodeKind) continue;
    if (data.originalPrompt === undefined)
      for (const feeder of feedersOf(id, openDocument)) shown.add(feeder);
    else if (asksForAnother(id)) return true;
  }
  return false;
}

/** What a run was asked for, and from which nodes. */
const askedOf = (
  run: Parameters<typeof recordedNodeIds>[0] & Pick<CanvasNodeData, 'prompt' | 'promptSourceNodeIds'>,
): string => JSON.stringify([run.prompt, run.promptSourceNodeIds ?? [], recordedNodeIds(run)]);

/** What a card asks for now. */
const recordOf = (nodeId: string) =>
  planNode(nodeId, openDocument.node(nodeId)?.data as CanvasNodeData, openDocument).record;

/** Whether a card has been run since: its result lies beside it. */
function isMadeBeside(nodeId: string): boolean {
  const asked = askedOf(recordOf(nodeId));
  return openDocument.nodes.some(other => askedOf(other.data as CanvasNodeData) === asked);
}

/** Whether the original shows something else than it asks for, too: that was copied, and not changed in the copy. */
function isAsInOriginal(nodeId: string): boolean {
  const original = openDocument.node(originalIdOf(openDocument.node(nodeId)) ?? '');
  if (!original || !asksForAnother(original.id)) return false;
  const [own, others] = [recordOf(nodeId), recordOf(original.id)].map(({ prompt, refImages, refVideos }) =>
    JSON.stringify([prompt, refImages, refVideos]),
  );
  return own === others;
}

/** Whether a node shows what a run has made for the node that it was copied from. */
function showsRunOfOriginal(nodeId: string): boolean {
  const node = openDocument.node(nodeId);
  return node?.data.originalPrompt !== undefined && isShownAsCopied(node);
}

/**
 * Those of these nodes that still show the results of their originals, though their words or sources were changed, and what
 * was copied with them and made from them. The originals keep their results.
 */
export function findChangedCopies(nodeIds: readonly string[]): string[] {
  const copies = nodeIds.filter(showsRunOfOriginal);
  const changed = new Set(
    copies.filter(id => asksForAnother(id) && !isMadeBeside(id) && !isAsInOriginal(id)),
  );
  // This goes on through those that it adds.
  for (const id of changed)
    for (const copy of copies) if (feedersOf(copy, openDocument).includes(id)) changed.add(copy);
  return [...changed];
}
