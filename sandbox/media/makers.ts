import { makeClip } from './clip';
import { makeCover } from './cover';
import { makeImprovedFilm } from './improvedFilm';
import { makeLayer } from './layer';
import { makeMelody } from './melody';
import { makeGrid, makePicture } from './picture';
import { makeSong } from './song';
import { makeSpeech, type SpeechWish } from './speech';
import { makeRemix, makeStem, makeStemArchive } from './stems';
import { makeTalkingHead } from './talkingHead';
import { makeTrack, makeTrackArchive } from './tracks';

/**
 * Everything that the practice models make, by name: a medium is kept as its maker's name and the wish, and made again
 * when somebody asks for it after a restart.
 */
export const makers = {
  picture: makePicture,
  cover: makeCover,
  grid: makeGrid,
  layer: makeLayer,
  clip: makeClip,
  improvedFilm: makeImprovedFilm,
  talkingHead: makeTalkingHead,
  speech: (wish: SpeechWish) => makeSpeech(wish),
  song: makeSong,
  track: makeTrack,
  trackArchive: makeTrackArchive,
  melody: makeMelody,
  remix: makeRemix,
  stem: makeStem,
  stemArchive: makeStemArchive,
};

export type MakerName = keyof typeof makers;
export type WishOf<Name extends MakerName> = Parameters<(typeof makers)[Name]>[0];
