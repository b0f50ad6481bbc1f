import type { MediaKind } from '@/canvas/model/originality/records';

export const mediaKindWords: Record<MediaKind, string> = { image: '图片', video: '视频', audio: '音频' };

/** How prompts and models call the reference at a position (from 0) among those of its kind: 图片1. */
export function referenceDefaultName(kind: MediaKind, position: number): string {
  return `${mediaKindWords[kind]}${position + 1}`;
}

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
