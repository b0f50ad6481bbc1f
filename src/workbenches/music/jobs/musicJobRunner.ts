import { orderBook } from '@/orders/services';
import { withJobLock } from '@/storage/jobLock';
import { asMp3, persistRemoteAudio, stretchAudio } from '../media/musicFiles';
import { analyzeAudio } from '../media/tempo/analyzeAudio';
import { musicSongStore } from '../model/songs';
import { createMusicJobRunner } from './createMusicJobRunner';
import { createMusicGatewayClient } from './gatewayClient';
import { musicOrders } from './orders';
import { genLyrics, genTitle, suggestBpm } from './songTexts';

const api = createMusicGatewayClient();
const media = {
  persistRemoteAudio: (url: string, kind?: 'midi' | 'archive') => persistRemoteAudio(url, {}, kind),
  asMp3,
  stretchAudio,
  analyzeAudio,
};

export const { preparation, song, stems } = musicOrders({ api, media });

/** The one runner of the page. Songs go on in it when the workbench is closed. */
export const musicJobRunner = createMusicJobRunner({
  book: orderBook,
  store: musicSongStore,
  now: Date.now,
  rand: Math.random,
  api,
  media,
  text: { genLyrics, genTitle, suggestBpm },
  withLock: withJobLock,
});
