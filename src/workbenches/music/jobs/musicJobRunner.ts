import { withJobLock } from '@/storage/jobLock';
import { persistRemoteAudio, stretchAudio } from '../media/musicFiles';
import { analyzeAudio } from '../media/tempo/analyzeAudio';
import { musicSongStore } from '../model/songs';
import { createMusicJobRunner } from './createMusicJobRunner';
import { createMusicGatewayClient } from './gatewayClient';
import { genLyrics, genTitle, suggestBpm } from './songTexts';

/** The one runner of the page. Songs go on in it when the workbench is closed. */
export const musicJobRunner = createMusicJobRunner({
  store: musicSongStore,
  now: Date.now,
  rand: Math.random,
  api: createMusicGatewayClient(),
  media: {
    persistRemoteAudio: (url, kind) => persistRemoteAudio(url, {}, kind),
    stretchAudio,
    analyzeAudio,
  },
  text: { genLyrics, genTitle, suggestBpm },
  withLock: withJobLock,
});
