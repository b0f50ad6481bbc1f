import { openDocument } from '@/canvas/model/openDocument';
import { libraryManager } from '@/storage/services';
import { collectCanvasAudioCandidates, type ReferenceCandidate } from '../../media/references';
import { coverFor } from '../../model/covers';
import { engineShortName } from '../../model/engines';
import { formatSongTime, songTitle } from '../../model/labels';
import { isPlayable, type MusicCover, type MusicWork } from '../../model/musicWork';
import type { ReferenceOrigin } from './referenceOrigin';
import type { ReferencePick } from './useReference';

export interface PickerItem {
  key: string;
  title: string;
  /** Below the title. */
  note: string;
  /** Is searched too. */
  prompt?: string;
  cover: MusicCover;
  audioUrl: string;
  pick: ReferencePick;
}

const songItem = (song: MusicWork & { audio: { assetUrl: string } }): PickerItem => ({
  key: song.id,
  title: songTitle(song),
  note: `${formatSongTime(song.durationSec)} · ${song.style.trim() || engineShortName(song.engine)}`,
  prompt: song.style,
  cover: song.cover,
  audioUrl: song.audio.assetUrl,
  pick: { kind: 'song', id: song.id },
});

const candidateItem = (candidate: ReferenceCandidate): PickerItem => ({
  key: candidate.key,
  title: candidate.title,
  note: candidate.durationSec ? formatSongTime(candidate.durationSec) : '音频',
  cover: coverFor(candidate.key),
  audioUrl: candidate.audioUrl,
  pick: { kind: 'candidate', candidate },
});

export const songItems = (songs: readonly MusicWork[]): PickerItem[] =>
  songs.filter(isPlayable).map(songItem);

export const canvasItems = (): PickerItem[] =>
  collectCanvasAudioCandidates(openDocument.nodes).map(candidateItem);

export async function loadLibraryItems(): Promise<PickerItem[]> {
  const assets = await libraryManager.getNonSoraLibraryAssets();
  return assets
    .filter(({ type, url }) => type === 'audio' && url)
    .map(({ id, name, url, prompt }) => ({
      ...candidateItem({
        key: `library:${id}`,
        origin: 'library',
        title: name.trim() || '未命名音频',
        audioUrl: url,
        lyrics: '',
      }),
      prompt,
    }));
}

const emptyTexts: Record<ReferenceOrigin, readonly [none: string, noMatch: string]> = {
  mine: ['还没有已完成的作品，请先在「歌曲创作」中生成音乐', '没有匹配的作品，请更换关键词'],
  canvas: ['当前画布没有音频', '没有匹配的音频，请更换关键词'],
  library: ['资产库中还没有音频', '没有匹配的音频，请更换关键词'],
};

export const emptyText = (origin: ReferenceOrigin, isSearched: boolean): string =>
  emptyTexts[origin][isSearched ? 1 : 0];
