import { isAutoNumberName } from '@/canvas/model/mentions/assetName';
import { nodeImageKey } from '@/canvas/model/mentions/canvasItems';
import { isNameAt } from '@/canvas/model/mentions/parseMentions';
import type { ReferenceMentionItem } from '@/canvas/model/mentions/records';
import type { MediaKind } from '@/canvas/model/originality/records';
import type { CollectedReferences } from '../launch/references/records';
import { referenceDefaultName } from './referenceTokens';

export interface MentionableReference {
  nodeId?: string;
  displayName?: string;
  imageUrl?: string;
  previewUrl?: string;
}

export interface ReferenceMentionCandidate extends ReferenceMentionItem {
  aliases: string[];
  previewUrl: string;
  kind: MediaKind;
  /** The reference's position among those of its kind. */
  refIndex: number;
}

/** Names the references of one kind. Every name that it gives or reserves joins `usedNames`. */
export function buildReferenceMentionCandidates(
  kind: MediaKind,
  references: readonly MentionableReference[],
  usedNames: Set<string>,
): ReferenceMentionCandidate[] {
  for (const position of references.keys()) usedNames.add(referenceDefaultName(kind, position));
  return references.flatMap(({ nodeId, ...reference }, refIndex) => {
    if (!nodeId) return [];
    const defaultName = referenceDefaultName(kind, refIndex);
    const ownName = reference.displayName?.trim() ?? '';
    const name = ownName && !isAutoNumberName(ownName) && !usedNames.has(ownName) ? ownName : defaultName;
    usedNames.add(name);
    const imageUrl = kind === 'image' ? (reference.imageUrl ?? '') : '';
    return {
      id: nodeImageKey(nodeId, 0),
      name,
      number: defaultName,
      aliases: [],
      nodeId,
      imageIndex: 0,
      imageUrl,
      previewUrl: reference.previewUrl || imageUrl,
      displayName: defaultName,
      searchText: `${name} ${defaultName} ${ownName}`.toLowerCase(),
      kind,
      refIndex,
    };
  });
}

type MentionSources = Pick<CollectedReferences, 'references' | 'refVideoNodeIds' | 'refAudioNodeIds'> &
  Partial<Pick<CollectedReferences, 'referencePreviews' | 'refVideoPosters' | 'sourceNames'>>;

/** All that a node's prompt can mention: its images, videos and audios, by names that aren't taken. */
export function listReferenceMentionCandidates(refs: MentionSources): ReferenceMentionCandidate[] {
  const named = (nodeId: string) => ({ nodeId, displayName: refs.sourceNames?.[nodeId] });
  const images = refs.references.map(image => ({
    ...image,
    previewUrl: refs.referencePreviews?.[image.nodeId ?? ''],
  }));
  const videos = refs.refVideoNodeIds.map((nodeId, position) => ({
    ...named(nodeId),
    previewUrl: refs.refVideoPosters?.[position] ?? undefined,
  }));
  const usedNames = new Set<string>();
  return [
    ...buildReferenceMentionCandidates('image', images, usedNames),
    ...buildReferenceMentionCandidates('video', videos, usedNames),
    ...buildReferenceMentionCandidates('audio', refs.refAudioNodeIds.map(named), usedNames),
  ];
}

/** Splits a prompt into plain runs and mentions of these names; of two names that fit, the longer one wins. */
export function splitPromptMentions(
  text: string,
  names: readonly string[],
): { text: string; mention: boolean }[] {
  const longestFirst = names.filter(Boolean).sort((a, b) => b.length - a.length);
  const runs: { text: string; mention: boolean }[] = [];
  let plainFrom = 0;
  for (let at = text.indexOf('@'); at >= 0; at = text.indexOf('@', Math.max(at + 1, plainFrom))) {
    const name = longestFirst.find(candidate => isNameAt(text, at + 1, candidate));
    if (!name) continue;
    runs.push({ text: text.slice(plainFrom, at), mention: false }, { text: `@${name}`, mention: true });
    plainFrom = at + 1 + name.length;
  }
  runs.push({ text: text.slice(plainFrom), mention: false });
  return runs.filter(run => run.text);
}
