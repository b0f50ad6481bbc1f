import { getParloApiKey } from '@/account/apiConfig';
import type { GenerationConfig } from '@/models/contract/generationConfig';
import type { QuoteRequest } from '@/models/contract/videoAdapter';
import {
  buildGatewayTtsBody,
  buildKlingTtsBody,
  checkKlingTtsText,
  isGatewayTtsModel,
  isKlingTtsModel,
  speechCategory,
} from '@/models/speech/gatewaySpeech';
import {
  buildSeedAudioBody,
  checkSeedAudioRequest,
  isSeedAudioModel,
  seedAudioPath,
} from '@/models/speech/seedAudio';
import { gatewayTaskQuoteRequest } from '@/models/tasks/gatewayTask';
import type { QuoteItem } from './records';

export interface SpeechQuoteInput {
  modelId: string;
  /** Speech is priced by its text. */
  text: string;
  config: GenerationConfig;
}

function buildSeedAudioQuoteRequest({ text, config }: SpeechQuoteInput): QuoteRequest | undefined {
  if (!checkSeedAudioRequest({ text }).ok) return undefined;
  const { seedAudioVoiceId: speaker, seedAudioFormat: format, seedAudioSampleRate: sampleRate } = config;
  const body = buildSeedAudioBody({
    text,
    speaker,
    format,
    sampleRate,
    speechRate: config.seedAudioSpeechRate,
  });
  return { path: seedAudioPath, method: 'POST', body };
}

function buildSpeechQuoteRequest({
  modelId: model,
  text,
  config,
}: SpeechQuoteInput): QuoteRequest | undefined {
  const request = { ...config, model, text };
  if (isGatewayTtsModel(model)) return gatewayTaskQuoteRequest(speechCategory, buildGatewayTtsBody(request));
  if (!isKlingTtsModel(model) || !checkKlingTtsText(text).ok) return undefined;
  return gatewayTaskQuoteRequest(speechCategory, buildKlingTtsBody(request));
}

/** A text of the same length and scripts, which decide the price: a draft stays on this machine until it is spoken. */
const standInFor = (text: string) =>
  text.replace(/[\p{L}\p{N}]/gu, letter => {
    if (letter < '\x80') return /\d/.test(letter) ? '1' : 'a';
    return letter < '\u0800' ? 'é' : '字';
  });

/** The price request of a sound; none for a text that the run would refuse, or for models without a live price. */
export function buildConsoleAudioQuoteRequest(given: SpeechQuoteInput): QuoteItem | undefined {
  const { modelId, text, config } = given;
  if (!getParloApiKey() || !text.trim()) return undefined;
  const input = { ...given, text: standInFor(text) };
  const request = isSeedAudioModel(modelId)
    ? buildSeedAudioQuoteRequest(input)
    : buildSpeechQuoteRequest(input);
  return request && { modelId, request, multiplier: config.count, unit: '段' };
}
