import { getParloApiKey } from '@/account/apiConfig';
import { characterCount } from '@/common/characters';
import type { QuoteItem } from '@/generation/prices/quotes/records';
import { upstreamName } from '@/models/contract/upstreamName';
import { firstNumber, firstText } from '@/models/tasks/readFields';
import { markOutcomeUnknown } from '@/models/transport/deliveryOutcome';
import { ApiRequestError, isTransportError } from '@/models/transport/errors';
import { mayBeCharged } from '@/models/transport/failure';
import { type GatewayReply, postPaid } from '@/models/transport/gateway';
import type { PaidOrder } from '@/models/transport/paidOrder';

export const designLimits = { prompt: 200, preview: 300 } as const;

/** Spoken when the user has given no text. */
export const defaultPreviewText = '各位听众朋友，大家好，欢迎收听今天的节目。';

export const noSlotText = '还没有可用的音色位，请联系管理员在后台配置';

export interface VoiceDesignParams {
  /** The slot that the new voice fills. */
  speakerId: string;
  textPrompt: string;
  previewText: string;
  /** 0 is Chinese, 1 English. */
  language: number;
}

export interface VoiceDesignResult {
  speakerId: string;
  /** A voice in training has no sound yet. */
  outcome: 'success' | 'training';
  demoAudio?: string;
  availableTrainingTimes?: number;
}

/** What is wrong with a design, before anything is paid. */
export function checkVoiceDesign({
  speakerId,
  textPrompt,
  previewText,
  language,
}: VoiceDesignParams): string | undefined {
  const rules: [isBroken: boolean, text: string][] = [
    [!speakerId.trim(), noSlotText],
    [!textPrompt.trim(), '请先描述你想要的声音'],
    [characterCount(textPrompt) > designLimits.prompt, `声音描述最多 ${designLimits.prompt} 字`],
    [characterCount(previewText) > designLimits.preview, `试听文本最多 ${designLimits.preview} 字`],
    [language !== 0 && language !== 1, '语种取值只能是中文或英文'],
  ];
  return rules.find(([isBroken]) => isBroken)?.[1];
}

export const designModel = 'seed-voice-design';
const designPath = '/v1/audio/voice_design';

const designBody = ({ speakerId, textPrompt, previewText, language }: VoiceDesignParams) => ({
  model: upstreamName(designModel),
  speaker_id: speakerId.trim(),
  text: previewText.trim() || defaultPreviewText,
  prompt: { text_prompt: textPrompt.trim() },
  language,
});

export function designQuote(params: VoiceDesignParams): QuoteItem | undefined {
  if (!getParloApiKey() || checkVoiceDesign(params)) return undefined;
  const request = { path: designPath, method: 'POST' as const, body: designBody(params) };
  return { modelId: designModel, request, multiplier: 1, unit: '次' };
}

/** A slot's designs are used up. */
export const usedUpCode = 45001123;

function designFailure(error: unknown): Error {
  const text = () => {
    if (error instanceof ApiRequestError) {
      const said = firstText(error.data, ['error.message', 'message']);
      return said ?? `音色设计失败（HTTP ${error.status}）`;
    }
    if (!isTransportError(error)) return '音色设计返回内容无法解析，请重试';
    return mayBeCharged(error)
      ? `音色设计没有收到回应（${error.code}）`
      : '音色设计请求发送失败，请检查网络后重试';
  };
  const code = error instanceof ApiRequestError ? firstNumber(error.data, ['code', 'error.code']) : undefined;
  const failure = Object.assign(new Error(text(), { cause: error }), { code });
  return mayBeCharged(error) ? markOutcomeUnknown(failure) : failure;
}

/** Makes a voice of its description, in a slot of the gateway. */
export async function voiceDesignRequest({
  baseUrl,
  apiKey,
  order,
  params,
}: {
  baseUrl: string;
  apiKey: string;
  order: PaidOrder;
  params: VoiceDesignParams;
}): Promise<VoiceDesignResult> {
  const problem = checkVoiceDesign(params);
  if (problem) throw new Error(problem);
  const reply: GatewayReply = await postPaid(
    `${baseUrl.replace(/\/+$/, '')}${designPath}`,
    { apiKey, order },
    designBody(params),
  ).catch(error => {
    throw designFailure(error);
  });
  const status = firstNumber(reply, ['status']);
  if (status !== 1 && status !== 2 && status !== 4) {
    const said = firstText(reply, ['message']);
    throw new Error(said ?? `音色设计未成功（状态 ${status ?? '未知'}），请重试`);
  }
  return {
    speakerId: firstText(reply, ['speaker_id']) ?? params.speakerId.trim(),
    outcome: status === 1 ? 'training' : 'success',
    demoAudio: firstText(reply, ['demo_audio']),
    availableTrainingTimes: firstNumber(reply, ['available_training_times']),
  };
}
