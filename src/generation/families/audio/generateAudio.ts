import { makerBase } from '@/models/contract/endpoints';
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
  synthesizeGatewaySpeech,
} from '@/models/speech/gatewaySpeech';
import { isSeedAudioModel } from '@/models/speech/seedAudio';
import type { AudioResult } from '../../records';
import { pick } from '../pick';
import { generateSeedAudio } from './seedAudio';
import { generateSunoLyrics, generateSunoMusic } from './suno';

const speechOf = ({ prompt }: GenerationParams, kind = '语音合成') =>
  ({
    kind: 'music',
    simulatedPrompt: prompt,
    title: `${kind} ${[...prompt].slice(0, 12).join('')}`.trim(),
  }) as const;

async function speak(
  params: GenerationParams,
  body: Record<string, unknown>,
  kind?: string,
): Promise<AudioResult> {
  const task = {
    baseUrl: makerBase(params.apiEndpoint),
    ...pick(params, 'apiKey', 'debugResultId', 'onProgress'),
    body,
  };
  return { ...speechOf(params, kind), audioUrl: await synthesizeGatewaySpeech(task) };
}

/** Speech, a reading in a cloned voice, lyrics or a song, by the internal model id. */
export async function generateAudio(params: GenerationParams): Promise<AudioResult> {
  const { model, prompt, onPhase } = params;
  const request = { ...params, text: prompt };
  if (isGatewayTtsModel(model)) return speak(params, buildGatewayTtsBody(request));
  if (isVoiceCloneModel(model)) {
    const reference = params.audioSourceUrls?.find(Boolean);
    if (!reference) throw new Error('声音克隆需要选中 1 个音频节点作为参考音色');
    const [hosted = ''] = await hostReferenceMedia([reference], { kind: 'audio', onPhase });
    return speak(params, buildVoiceCloneBody(request, hosted), '声音克隆');
  }
  if (isKlingTtsModel(model)) {
    const check = checkKlingTtsText(prompt);
    if (!check.ok) throw new Error(check.error);
    return speak(params, buildKlingTtsBody(request));
  }
  if (isSeedAudioModel(model)) return { ...speechOf(params), ...(await generateSeedAudio(params)) };
  return model === 'suno_lyrics' ? generateSunoLyrics(params) : generateSunoMusic(params);
}
