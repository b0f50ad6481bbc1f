import { getParloApiKey, getParloEndpoint } from '@/account/apiConfig';
import type { FetchedMedia } from '@/common/cutBridge/methods';
import { transcribeInParts } from '@/models/transcription/transcribeInParts';

export async function transcribe({ bytes, mimeType, filename }: FetchedMedia) {
  const apiKey = getParloApiKey();
  if (!apiKey) throw new Error('语音识别需要官方 API 的密钥，请先登录或在设置里填写');
  const audio = new Blob([bytes], { type: mimeType });
  return {
    segments: await transcribeInParts({ baseUrl: getParloEndpoint(), apiKey, audio, fileName: filename }),
  };
}
