import { engineShortName } from '../../model/engines';
import type { MusicWork } from '../../model/musicWork';
import { externalSongKey } from '../../model/sources';

export type ReferenceOrigin = 'mine' | 'canvas' | 'library';

export const referenceOrigins: readonly { id: ReferenceOrigin; name: string; note: string }[] = [
  { id: 'mine', name: '我的音乐', note: '在音乐工作台中完成的作品，改编时可沿用原歌词。' },
  { id: 'canvas', name: '当前画布', note: '当前画布上的音频节点，选用时会保存一份副本。' },
  { id: 'library', name: '资产库', note: '资产库中的音频，选用时会保存一份副本。' },
];

export function originOf(song: Pick<MusicWork, 'id'> | undefined): ReferenceOrigin {
  const key = song && externalSongKey(song.id);
  return key?.startsWith('canvas:') ? 'canvas' : key?.startsWith('library:') ? 'library' : 'mine';
}

/** Where a reference comes from, in a few words. */
export function describeReference(song: Pick<MusicWork, 'id' | 'engine' | 'instrumental'>): string {
  const key = externalSongKey(song.id);
  if (key === undefined) return `${engineShortName(song.engine)} · ${song.instrumental ? '纯音乐' : '人声'}`;
  if (key.startsWith('crop:')) return '截取片段';
  return originOf(song) === 'canvas' ? '画布音频' : '资产库音频';
}
