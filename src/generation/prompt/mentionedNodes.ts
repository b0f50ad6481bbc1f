import { isAutoNumberName } from '@/canvas/model/mentions/assetName';
import type { CanvasNodeData } from '@/canvas/model/records';
import { type ReferenceMentionCandidate, splitPromptMentions } from './workbenchMentions';

type Candidate = Pick<ReferenceMentionCandidate, 'nodeId' | 'name' | 'displayName'>;

/**
 * The nodes that a prompt mentions, by the words with which it does so. Names and numbers change with the references;
 * what is stored beside the prompt keeps each mention with its picture.
 */
export function mentionedNodesOf(
  prompt: string,
  candidates: readonly Candidate[],
): CanvasNodeData['mentionedNodes'] {
  const nodeIds = new Map(
    candidates.flatMap(({ nodeId, name, displayName }) => [
      [displayName, nodeId],
      [name, nodeId],
    ]),
  );
  const runs = splitPromptMentions(prompt, [...nodeIds.keys()]).filter(({ mention }) => mention);
  const found = runs.map(({ text }) => [text.slice(1), nodeIds.get(text.slice(1))]);
  return found.length > 0 ? Object.fromEntries(found) : undefined;
}

/** The prompt in the present words. A mention whose picture is no reference any more goes. */
export function followMentionedNodes(
  prompt: string,
  mentionedNodes: CanvasNodeData['mentionedNodes'],
  candidates: readonly Candidate[],
): string {
  if (!mentionedNodes) return prompt;
  const names = [...Object.keys(mentionedNodes), ...candidates.map(({ name }) => name)];
  const runs = splitPromptMentions(prompt, names).map(({ text, mention }) => {
    const word = text.slice(1);
    const nodeId = mention && Object.hasOwn(mentionedNodes, word) && mentionedNodes[word];
    if (!nodeId) return text;
    const now = candidates.find(candidate => candidate.nodeId === nodeId);
    if (!now) return undefined;
    return `@${isAutoNumberName(word) ? now.displayName : now.name}`;
  });
  // A blank on either side of what goes would become two.
  return runs
    .map((text, index) => (runs[index - 1] === undefined && index > 0 ? text?.replace(/^ /, '') : text))
    .join('');
}
