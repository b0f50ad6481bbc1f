import type { ModelConfig } from '../contract/modelConfig';
import type { TaskType } from '../contract/taskTypes';
import { seedAudioLimits } from '../speech/seedAudio';
import { modelTable } from './table';

const audio = (
  id: string,
  name: string,
  capabilities: readonly TaskType[],
  apiModelId?: string,
): ModelConfig => ({
  id,
  name,
  mode: 'AUDIO',
  providers: { parlo: apiModelId ? { apiModelId } : {} },
  capabilities,
  referenceImageType: 'none',
});

export const klingTtsMaxCharacters = 1000;

/** Speech, cloned voices and music of the maker's gateway. */
export const audioModels = modelTable(
  audio('parlo-minimax-speech-hd', 'MiniMax 语音 HD', ['TXT2AUDIO'], 'minimax-speech-2.8-hd'),
  audio('parlo-minimax-speech-turbo', 'MiniMax 语音 Turbo', ['TXT2AUDIO'], 'minimax-speech-2.8-turbo'),
  { ...audio('parlo-kling-tts', '可灵语音', ['TXT2AUDIO'], 'kling-tts'), promptMax: klingTtsMaxCharacters },
  {
    ...audio('parlo-seed-audio', 'Seed Audio', ['TXT2AUDIO'], 'seed-audio'),
    promptMax: seedAudioLimits.characters,
    referenceImageType: 'single',
    maxReferenceImages: seedAudioLimits.images,
    maxReferenceAudios: seedAudioLimits.audios,
    supportsReferenceAudio: true,
  },
  {
    ...audio('parlo-minimax-voice-clone', 'MiniMax 声音复刻', ['VOICE_CLONE'], 'minimax-voice-clone'),
    maxReferenceAudios: 1,
    supportsReferenceAudio: true,
  },
  {
    ...audio('parlo-vocal-separation', 'AI 人声分离', [], 'vocal-separation'),
    pricedInput: {},
    hidden: true,
    toolOnly: true,
  },
  // It continues a song.
  { ...audio('suno_music', 'Suno 音乐', []), maxReferenceAudios: 1 },
  audio('suno_lyrics', 'Suno 歌词', []),
);
