import type { MusicAudioRef } from '../../model/musicWork';
import { insertOnCanvas } from './insertOnCanvas';

export const canvasNotReady = '画布未就绪，插入失败';

export const insertSongAudio = (
  anchorNodeId: string,
  audio: MusicAudioRef,
  name: string,
  nodeName?: string,
): boolean => insertOnCanvas({ anchorNodeId, kind: 'audio', url: audio.assetUrl, name }, nodeName);
