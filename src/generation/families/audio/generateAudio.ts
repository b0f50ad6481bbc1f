import type { GenerationParams } from '@/models/contract/generationParams';
import { hostReferenceMedia } from '@/models/media/hosting';
import {
  buildGatewayTtsBody,
  buildKlingTtsBody,
  buildVoiceCloneBody,
  checkKlingTtsText,
  isGatewayTtsModel,
  isKlingTtsModel,
  isVoiceCloneModel,
} from '@/models/speech/gatewaySpeech';
import { isSeedAudioModel } from '@/models/speech/seedAudio';
import type { AudioResult } from '../../records';
import { speakOnGateway, speechLabels } from './gatewaySound';
import { generateSeedAudio } from './seedAudio';
import { isSeparationModel, separateSound } from './separation';
import { generateSunoLyrics, generateSunoMusic } from './suno';

/** Speech, a reading in a cloned voice, the parts of a film's sound, lyrics or a song, by the internal model id. */
export async function generateAudio(params: GenerationParams): Promise<AudioResult> {
  const { model, prompt, onPhase } = params;
  const request = { ...params, text: prompt };
  if (isGatewayTtsModel(model)) return speakOnGateway(params, buildGatewayTtsBody(request));
  if (isVoiceCloneModel(model)) {
    const reference = params.audioSourceUrls?.find(Boolean);
    if (!reference) throw new Error('声音克隆需要选中 1 个音频节点作为参考音色');
    const [hosted = ''] = await hostReferenceMedia([reference], { kind: 'audio', onPhase });
    return speakOnGateway(params, buildVoiceCloneBody(request, hosted));
  }
  if (isKlingTtsModel(model)) {
    const check = checkKlingTtsText(prompt);
    if (!check.ok) throw new Error(check.error);
    return speakOnGateway(params, buildKlingTtsBody(request));
  }
  if (isSeparationModel(model)) return separateSound(params);
  if (isSeedAudioModel(model)) return { ...speechLabels(params), ...(await generateSeedAudio(params)) };
  return model === 'suno_lyrics' ? generateSunoLyrics(params) : generateSunoMusic(params);
}
