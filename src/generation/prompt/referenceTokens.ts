import type { MediaKind } from '@/canvas/model/originality/records';
import { mediaKindLabels } from '@/common/mediaTypes';

/** The name of a reference in prompts and for models, by its position (from 0) among those of its kind: 图片1. */
export function referenceDefaultName(kind: MediaKind, position: number): string {
  return `${mediaKindLabels[kind]}${position + 1}`;
}

/** A digit right behind a token would become part of its number. */
export const joinToToken = (token: string, rest: string): string =>
  /\d$/.test(token) && /^\d/.test(rest) ? `${token} ${rest}` : token + rest;

/** Gives each reference its token. Every kind is counted apart. */
export function numberReferenceTokens<Reference extends { kind: MediaKind }>(
  references: readonly Reference[],
): (Reference & { token: string })[] {
  const counts = { image: 0, video: 0, audio: 0 };
  return references.map(reference => ({
    ...reference,
    token: referenceDefaultName(reference.kind, counts[reference.kind]++),
  }));
}

/** Each reference's position (from 0) among its kind. A medium that several nodes show is sent once, and has one. */
export function placesWhenSent(references: readonly { kind: MediaKind; url: string }[]): number[] {
  const sent: Record<MediaKind, Set<string>> = { image: new Set(), video: new Set(), audio: new Set() };
  for (const { kind, url } of references) sent[kind].add(url);
  return references.map(({ kind, url }) => [...sent[kind]].indexOf(url));
}
