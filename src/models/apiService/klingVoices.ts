import { errorMessage } from '@/common/errors';
import { maskSecrets } from '@/common/redact';
import { productBase } from '../contract/endpoints';
import { uploadToTos } from '../media/tosService';
import { firstId, firstText, parseJson, pathsOf } from '../tasks/readFields';
import { type GatewayReply, jsonHeaders } from '../transport/gateway';
import { gatewayFetch } from '../transport/gatewayFetch';
import { pause } from '../transport/pause';

export interface KlingVoiceResult {
  success: true;
  data: GatewayReply;
}

export type VoiceTaskOutcome =
  { success: true; voiceId: string; data: GatewayReply } | { success: false; error: string };

const folder = '/kling/v1/general';
const customVoices = `${folder}/custom-voices`;

/** The voices belong to the product's gateway, whatever endpoint the user has set. */
const send = (path: string, apiKey: string, body?: object) =>
  gatewayFetch(productBase() + path, {
    headers: jsonHeaders(apiKey),
    ...(body && { method: 'POST', body: JSON.stringify(body) }),
  });

const asResult = (reply: GatewayReply): KlingVoiceResult => ({ success: true, data: reply.data ?? reply });

async function ask(path: string, apiKey: string, body?: object): Promise<KlingVoiceResult> {
  const response = await send(path, apiKey, body);
  if (!response.ok) throw new Error(`HTTP ${response.status}: ${response.statusText}`);
  return asResult(await response.json());
}

/** The reason of a refused creation: the service's words, or the answer's status where it has none. */
function describeRefusal({ status, statusText }: Response, text: string): string {
  const reply = parseJson(text);
  if (reply !== undefined) {
    return `API 错误: ${firstText(reply, ['message', 'error.message', 'error']) ?? statusText}`;
  }
  if (/<!DOCTYPE|<html/.test(text)) return `网络错误 (${status}): API 返回的是 HTML 页面而不是 JSON`;
  return `HTTP ${status}: ${statusText}\n响应: ${text.slice(0, 200)}`;
}

const getKlingCustomVoice = (apiKey: string, voiceId: string) =>
  ask(`${customVoices}/${encodeURIComponent(voiceId)}`, apiKey);

const voiceIdPaths = [...pathsOf(['', 'task_result'], ['voice_id', 'id']), 'task_result.voices.0.voice_id'];

/** How the creation of a voice ended; nothing while it goes on. */
function readOutcome(data: GatewayReply): VoiceTaskOutcome | undefined {
  const status = firstText(data, ['task_status', 'status']) ?? '';
  if (['succeed', 'completed'].includes(status)) {
    const voiceId = firstId(data, voiceIdPaths);
    return voiceId ? { success: true, voiceId, data } : { success: false, error: '创建成功但未返回角色ID' };
  }
  if (!['failed', 'error'].includes(status)) return undefined;
  return { success: false, error: firstText(data, ['error_message', 'message']) ?? '创建失败' };
}

/** The voices with which Kling's videos speak. */
export const klingVoices = {
  getKlingOfficialVoices: (apiKey: string, pageNum = 1, pageSize = 30) =>
    ask(`${folder}/presets-voices?pageNum=${pageNum}&pageSize=${pageSize}`, apiKey),
  getKlingCustomVoices: (apiKey: string) => ask(customVoices, apiKey),
  getKlingCustomVoice,
  deleteKlingCustomVoice: (apiKey: string, voiceId: string) =>
    ask(`${folder}/delete-voices`, apiKey, { voice_id: voiceId }),

  /** Makes a voice from a recording, or from a video that the service knows. */
  async createKlingCustomVoice({
    apiKey,
    voiceName,
    audioFile,
    videoId,
  }: {
    apiKey: string;
    voiceName: string;
    audioFile?: File;
    videoId?: string;
  }): Promise<KlingVoiceResult> {
    const response = await send(customVoices, apiKey, {
      voice_name: voiceName,
      ...(audioFile && { voice_url: await uploadToTos(audioFile) }),
      ...(videoId && { video_id: videoId }),
    });
    const text = await response.text();
    if (!response.ok) throw new Error(describeRefusal(response, maskSecrets(text)));
    return asResult(JSON.parse(text));
  },

  /** Waits until a voice is made. Never fails: the outcome says what went wrong. */
  async pollKlingVoiceTask(
    taskId: string,
    apiKey: string,
    maxAttempts = 30,
    intervalMs = 2000,
  ): Promise<VoiceTaskOutcome> {
    for (let attempt = 1; attempt <= maxAttempts; attempt++) {
      try {
        const { data } = await getKlingCustomVoice(apiKey, taskId);
        const outcome = readOutcome(data);
        if (outcome) return outcome;
      } catch (error) {
        if (attempt === maxAttempts) return { success: false, error: errorMessage(error) };
        continue;
      }
      if (attempt < maxAttempts) await pause(intervalMs);
    }
    return { success: false, error: `请求超时，请稍后在「我的音色」中查看任务ID: ${taskId}` };
  },
};
