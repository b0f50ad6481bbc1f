import { isKlingTtsModel, klingTtsMaxCharacters } from '@/models/speech/gatewaySpeech';
import { isSeedAudioModel, seedAudioLimits } from '@/models/speech/seedAudio';
import { findImageConstraints, findVideoConstraints, type ModelRequest } from '../checks/modelConstraints';

/** How many characters a model takes as its prompt. */
export function getPromptMaxLength(run: Pick<ModelRequest, 'modelId' | 'taskType' | 'imageCount'>): number {
  if (isKlingTtsModel(run.modelId)) return klingTtsMaxCharacters;
  if (isSeedAudioModel(run.modelId)) return seedAudioLimits.characters;
  if (run.modelId === 'parlo-minimax-h3') return 7000;
  return (findVideoConstraints(run).prompt ?? findImageConstraints(run).prompt)?.max ?? 10_000;
}
