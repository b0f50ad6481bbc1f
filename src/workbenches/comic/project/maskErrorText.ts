import { errorMessage } from '@/common/errors';
import { maskSecrets } from '@/common/redact';
import { getErrorRuleTable } from '@/models/errors/errorText';
import { maskChannelText } from '@/models/errors/maskChannel';

/** A failure without keys, and without the channels that a request went through. */
export const maskedError = (error: unknown): string =>
  maskChannelText(maskSecrets(errorMessage(error)), getErrorRuleTable().vendors).text;

/** The same for a sentence that says already that something has failed: services begin with these words too. */
export const maskErrorText = (error: unknown): string =>
  maskedError(error).replace(/^生成失败\s*[:：]\s*/, '');
