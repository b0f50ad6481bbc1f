import { escapeRegExp } from '@/common/texts';
import { withData } from '../nodeData';
import { nodesById } from '../nodeIndex';
import { freeName, namesOf } from '../nodeNames';
import type { CanvasNode, CanvasNodeData } from '../records';
import type { IdMap } from './remapReferences';

const promptFields = ['draftPrompt', 'originalPrompt', 'prompt'] as const;

/** Writes other names into plain mentions; of two names that fit, the longer one wins. */
function mentionRenamer(names: ReadonlyMap<string, string>): (prompt: string) => string {
  const longestFirst = [...names.keys()].sort((a, b) => b.length - a.length).map(escapeRegExp);
  const mention = new RegExp(`([@＠])(${longestFirst.join('|')})`, 'g');
  return prompt => prompt.replace(mention, (_, at: string, name: string) => at + (names.get(name) ?? name));
}

interface Copies {
  nodes: CanvasNode[];
  idMap: IdMap;
}

/**
 * Gives copies the names of their originals, as far as those are free, and else a number. Prompts mention references by
 * name: those of the copies follow, also in a text that speaks of the pictures beside it.
 */
export function nameCopies(
  { nodes, idMap }: Copies,
  originals: readonly CanvasNode[],
  present: readonly CanvasNode[],
): CanvasNode[] {
  const byId = nodesById(originals);
  const originalOf = new Map([...idMap].map(([id, copyId]) => [copyId, byId.get(id)]));
  const oldName = (copyId: string) => String(originalOf.get(copyId)?.data.name ?? '').trim();
  const taken = namesOf(present);
  const newNames = new Map<string, string>();
  const named = nodes.map(copy => {
    const old = oldName(copy.id);
    const name = freeName(old, taken);
    taken.add(name || copy.data.name);
    if (!name) return copy;
    newNames.set(old, name);
    return withData(copy, { name });
  });
  if ([...newNames].every(([old, now]) => old === now)) return named;

  // Those of the library's pictures stay. One may begin with the name of a copy.
  const assets = named.flatMap(({ data }) => (data as CanvasNodeData).cardAssets ?? []);
  const names = new Map([
    ...assets.map(({ displayName }) => [displayName, displayName] as const),
    ...newNames,
  ]);
  const rename = mentionRenamer(names);
  return named.map(copy => {
    const prompts = promptFields.flatMap(field => {
      const prompt = copy.data[field];
      return typeof prompt === 'string' ? [[field, rename(prompt)]] : [];
    });
    const { mentionedNodes } = copy.data as CanvasNodeData;
    const words = Object.entries(mentionedNodes ?? {}).map(([word, id]) => [names.get(word) ?? word, id]);
    return withData(copy, {
      ...Object.fromEntries(prompts),
      ...(mentionedNodes && { mentionedNodes: Object.fromEntries(words) }),
    });
  });
}
