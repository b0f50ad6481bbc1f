import { humanizeErrorText } from '@/models/errors/errorText';
import type { ChatMessage } from '@/storage/conversations/records';

const fallback = '对话失败，请稍后重试；若反复出现，请点下方「复制错误详情」发给客服';

/** The services' words for a conversation that has grown too long for the model. */
const tooLong =
  /context_length_exceeded|context (length|window)|prompt is too long|(token count|too many tokens).{0,40}(exceed|maximum)/i;

const explain = (failure: string) =>
  tooLong.test(failure) ? '对话太长：请新建对话，或换一个模型' : humanizeErrorText(failure);

/** The notice that replaces a failed answer. */
export function buildChatErrorNotice(raw = '', model?: string): Omit<ChatMessage, 'id'> {
  const errorDetail = raw.trim();
  return {
    role: 'system',
    content: `❌ ${(errorDetail && explain(errorDetail)) || fallback}`,
    timestamp: Date.now(),
    ...(errorDetail && { errorDetail }),
    ...(model && { model }),
  };
}

const warning = (content: string): Omit<ChatMessage, 'id'> => ({
  role: 'system',
  content: `⚠️ ${content}`,
  timestamp: Date.now(),
});

/** The notice for a missing key. The maker's gateway needs only a login, with which its key comes. */
export const missingKeyNotice = (needsLogin: boolean) =>
  warning(needsLogin ? '请先登录，再点「重试」' : '请先在系统设置中配置当前供应商的 API Key');

export const brokenOffNotice = () =>
  warning('上面的回答可能不完整：已到「输出长度」的上限，或模型中途没有了回应');
