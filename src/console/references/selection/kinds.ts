import type { MediaKind } from '@/canvas/model/originality/records';
import type { ByKind } from '../records';

export const mediaKinds: readonly MediaKind[] = ['image', 'video', 'audio'];

export function byKind<Value>(answer: (kind: MediaKind) => Value): ByKind<Value> {
  return { image: answer('image'), video: answer('video'), audio: answer('audio') };
}

export function ofKind<Item extends { kind: MediaKind }>(items: readonly Item[], kind: MediaKind): Item[] {
  return items.filter(item => item.kind === kind);
}

export const countByKind = (items: readonly { kind: MediaKind }[]): ByKind<number> =>
  byKind(kind => ofKind(items, kind).length);

export const nodeIdsOf = (items: readonly { nodeId: string }[]): string[] => items.map(item => item.nodeId);
