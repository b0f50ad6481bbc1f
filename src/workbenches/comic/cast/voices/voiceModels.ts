import { getMiniMaxVoices } from '@/console/model/voices/providerVoices';
import { getVoiceCatalog } from '@/console/model/voices/voiceCatalog';
import { getModelConfig } from '@/models/definitions/modelConfigs';
import { resolveModelRoute } from '@/models/definitions/modelRoutes';
import type { ComicVoiceoverSettings } from '../../records';

const modelIds = ['parlo-minimax-speech-hd', 'parlo-minimax-speech-turbo'] as const;

/** The models that can speak a comic. They share their voices. */
export const comicVoiceModels = modelIds.map(id => ({
  id,
  name: getModelConfig(id)?.name ?? id,
  apiModelId: resolveModelRoute(id).apiModelId,
}));

/** Whether the comic models offer this voice. Until the catalogue has arrived, every voice counts as offered. */
export function isComicVoice(voiceId: string): boolean {
  const catalog = getVoiceCatalog();
  return !catalog || getMiniMaxVoices(catalog).some(({ id }) => id === voiceId);
}

function usualVoice(): string {
  const offered = getMiniMaxVoices(getVoiceCatalog()).map(({ id }) => id);
  return offered.find(id => id === 'Wise_Woman') ?? offered[0] ?? 'Wise_Woman';
}

/**
 * The model and the voice for speakers without a voice of their own. Choices that are no longer on offer give way to
 * the usual ones.
 */
export function normalizeVoiceover({ modelId, voiceId }: ComicVoiceoverSettings = {}) {
  return {
    modelId: comicVoiceModels.find(({ id }) => id === modelId)?.id ?? modelIds[0],
    voiceId: voiceId && isComicVoice(voiceId) ? voiceId : usualVoice(),
  };
}
