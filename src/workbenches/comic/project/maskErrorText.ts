import { maskedError } from '@/models/errors/errorText';

/** A masked failure for a sentence that says already that something has failed: services begin with these words too. */
export const maskErrorText = (error: unknown): string =>
  maskedError(error).replace(/^生成失败\s*[:：]\s*/, '');
