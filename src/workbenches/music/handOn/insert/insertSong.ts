import { offerWindowEvent, type WindowEvents } from '@/common/windowEvents';
import '../../events';
import type { MusicAudioRef } from '../../model/musicWork';

export const canvasNotReady = '画布未就绪，插入失败';

/** Answers whether the canvas has made a node of it. */
export const insertSongMedia = (request: WindowEvents['music-media-insert']): boolean =>
  offerWindowEvent('music-media-insert', request);

export const insertSongAudio = (anchorNodeId: string, audio: MusicAudioRef, name: string): boolean =>
  insertSongMedia({ anchorNodeId, kind: 'audio', url: audio.assetUrl, name });
