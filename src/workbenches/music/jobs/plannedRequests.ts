import { planCreate, planRemix } from '../model/chains';
import type { MusicStepName, SongWish } from '../model/musicWork';
import {
  buildCoverPreprocessRequest,
  buildMurekaUploadRequest,
  buildMusicGenerationRequest,
  buildRemixRequest,
  type MusicRequest,
  uploadPurposeOf,
} from './requests';

/**
 * Prices don't depend on what is sung: fixed texts stand for the user's, so that a draft doesn't travel to the gateway,
 * nor ask for a new price, with every pause in typing.
 */
const placeholder = {
  audioUrl: 'https://example.com/reference.mp3',
  id: 'quote',
  prompt: '报价占位描述',
  style: '报价占位风格',
  title: '报价占位歌名',
  lyrics: '[主歌]\n报价占位歌词第一句\n报价占位歌词第二句',
};

function preparationRequest(step: MusicStepName): MusicRequest[] {
  if (step === 'cover-preprocess') return [buildCoverPreprocessRequest(placeholder.audioUrl)];
  if (step === 'upload-reference' || step === 'upload-vocal' || step === 'upload-instrumental')
    return [buildMurekaUploadRequest(uploadPurposeOf(step), placeholder.audioUrl)];
  return [];
}

/** The paid requests that a song would send. */
export function plannedRequests(wish: SongWish): MusicRequest[] {
  if ('source' in wish) {
    const { options, engine, steps } = planRemix(wish);
    const resultOf = (step: MusicStepName) => (steps.includes(step) ? placeholder.id : undefined);
    const { instrumental } = wish.source;
    const song = buildRemixRequest({ ...placeholder, ...options, instrumental, engine, resultOf });
    return [...steps.flatMap(preparationRequest), song];
  }
  const steps = planCreate(wish);
  const sings = steps.includes('write-lyrics') || wish.lyrics.trim() !== '';
  const song = buildMusicGenerationRequest({
    ...placeholder,
    model: wish.model,
    instrumental: wish.instrumental,
    lyrics: sings ? placeholder.lyrics : '',
    vocalId: wish.voiceRef ? placeholder.id : undefined,
  });
  return [...steps.flatMap(preparationRequest), song];
}
