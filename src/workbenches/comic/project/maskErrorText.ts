import { maskedError } from '@/models/errors/errorText';

/** A failure's masked text without its opening "failed": the sentence around it says that already. */
export const maskErrorText = (error: unknown): string =>
  maskedError(error).replace(/^生成失败\s*[:：]\s*/, '');
