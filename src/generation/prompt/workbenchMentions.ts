import { isAutoNumberName } from '@/canvas/model/mentions/assetName';
import { nodeImageKey } from '@/canvas/model/mentions/canvasItems';
import type { ReferenceMentionItem } from '@/canvas/model/mentions/records';
import type { MediaKind } from '@/canvas/model/originality/records';
import type { CollectedReferences } from '../launch/references/records';
import { joinToToken, referenceDefaultName } from './referenceTokens';

/** The mentions of a node's card are plain text: an at sign and the name of one of the node's references. */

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
  /** Its position among the references of its kind. */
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
export function listReferenceMentionCandidates(
  refs: MentionSources,
  takenNames: readonly string[] = [],
): ReferenceMentionCandidate[] {
  const named = (nodeId: string) => ({ nodeId, displayName: refs.sourceNames?.[nodeId] });
  const images = refs.references.map(image => ({
    ...image,
    previewUrl: refs.referencePreviews?.[image.nodeId ?? ''],
  }));
  const videos = refs.refVideoNodeIds.map((nodeId, position) => ({
    ...named(nodeId),
    previewUrl: refs.refVideoPosters?.[position] ?? undefined,
  }));
  const usedNames = new Set(takenNames);
  return [
    ...buildReferenceMentionCandidates('image', images, usedNames),
    ...buildReferenceMentionCandidates('video', videos, usedNames),
    ...buildReferenceMentionCandidates('audio', refs.refAudioNodeIds.map(named), usedNames),
  ];
}

/** Writes a mention in place of the typed at sign, or at the caret. Without a name it only takes that sign away. */
export function insertMentionAtCursor(
  text: string,
  atIndex: number | null | undefined,
  name: string | null | undefined,
  caret?: number | null,
): { next: string; cursor: number } {
  const isTyped = typeof atIndex === 'number' && /[@＠]/.test(text.charAt(atIndex));
  const start = isTyped ? atIndex : Math.max(0, Math.min(caret ?? text.length, text.length));
  const before = text.slice(0, start);
  const gap = !isTyped && /\S$/.test(before) ? ' ' : '';
  const inserted = name ? `${gap}@${name} ` : '';
  return {
    next: before + inserted + text.slice(isTyped ? start + 1 : start),
    cursor: start + inserted.length,
  };
}

export interface MentionRun {
  text: string;
  mention: boolean;
}

/** Splits a prompt into plain runs and mentions of these names; of two names that fit, the longer one wins. */
export function splitPromptMentions(text: string, names: readonly string[]): MentionRun[] {
  const longestFirst = names.filter(Boolean).sort((a, b) => b.length - a.length);
  const runs: MentionRun[] = [];
  let plainFrom = 0;
  for (let at = text.indexOf('@'); at >= 0; at = text.indexOf('@', Math.max(at + 1, plainFrom))) {
    const name = longestFirst.find(candidate => text.startsWith(candidate, at + 1));
    if (!name) continue;
    runs.push({ text: text.slice(plainFrom, at), mention: false }, { text: `@${name}`, mention: true });
    plainFrom = at + 1 + name.length;
  }
  runs.push({ text: text.slice(plainFrom), mention: false });
  return runs.filter(run => run.text);
}

export interface MentionToken {
  text: string;
  isMention: boolean;
  matched: boolean;
  start: number;
  end: number;
  mentionName?: string;
  mentionAssetId?: string;
}

export function tokenizePromptMentions(
  text: string,
  candidates: readonly { displayName: string; assetId: string }[],
): MentionToken[] {
  const names = candidates.map(candidate => candidate.displayName);
  let end = 0;
  return splitPromptMentions(text, names).map(({ text: run, mention }) => {
    const start = end;
    end += run.length;
    const token = { text: run, isMention: mention, matched: mention, start, end };
    if (!mention) return token;
    const mentionName = run.slice(1);
    return { ...token, mentionName, mentionAssetId: candidates[names.indexOf(mentionName)]?.assetId };
  });
}

/** Replaces each mention by the token of its reference. `imageOffset` counts the images that are sent before these. */
export function resolvePromptMentions(prompt: string, refs: MentionSources, imageOffset = 0): string {
  const tokens = new Map<string, string>();
  for (const { name, displayName, kind, refIndex } of listReferenceMentionCandidates(refs)) {
    const token = referenceDefaultName(kind, kind === 'image' ? refIndex + imageOffset : refIndex);
    tokens.set(`@${name}`, token).set(`@${displayName}`, token);
  }
  const names = [...tokens.keys()].map(mention => mention.slice(1));
  return splitPromptMentions(prompt, names)
    .map(({ text, mention }) => (mention ? (tokens.get(text) ?? text) : text))
    .reduce(joinToToken, '');
}
