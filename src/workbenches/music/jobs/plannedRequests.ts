import { planCreate, planRemix } from '../model/chains';
import type { CreateSongInput, MusicStepName, RemixSongInput } from '../model/musicWork';
import { normalizeRemix, remixEngine } from '../model/remixRules';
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

/** The paid requests that a new song would send. */
export function planCreateRequests(input: Omit<CreateSongInput, 'textModelId'>): MusicRequest[] {
  const steps = planCreate(input);
  const hasVoice = steps.includes('upload-vocal');
  const sings = steps.includes('write-lyrics') || input.lyrics.trim() !== '';
  return [
    ...(hasVoice ? [buildMurekaUploadRequest('vocal', placeholder.audioUrl)] : []),
    buildMusicGenerationRequest({
      model: input.model,
      instrumental: input.instrumental,
      prompt: placeholder.prompt,
      style: placeholder.style,
      title: placeholder.title,
      lyrics: sings ? placeholder.lyrics : '',
      vocalId: hasVoice ? placeholder.id : undefined,
    }),
  ];
}

function preparationRequest(step: MusicStepName): MusicRequest[] {
  if (step === 'cover-preprocess') return [buildCoverPreprocessRequest(placeholder.audioUrl)];
  if (step === 'upload-reference' || step === 'upload-vocal' || step === 'upload-instrumental')
    return [buildMurekaUploadRequest(uploadPurposeOf(step), placeholder.audioUrl)];
  return [];
}

/** The paid requests that a remix would send. */
export function planRemixRequests(input: Omit<RemixSongInput, 'textModelId'>): MusicRequest[] {
  const { source } = input;
  const { instrumental } = source;
  const options = normalizeRemix(input, instrumental);
  const steps = planRemix(input);
  const song = buildRemixRequest({
    ...placeholder,
    ...options,
    instrumental,
    engine: remixEngine({ ...options, instrumental }),
    resultOf: step => (steps.includes(step) ? placeholder.id : undefined),
  });
  return [...steps.flatMap(preparationRequest), song];
}
