import { errorMessage } from '@/common/errors';
import { maskSecrets } from '@/common/redact';
import { getErrorRuleTable } from '@/models/errors/errorText';
import { maskChannelText } from '@/models/errors/maskChannel';

/** A failure as a comic's log may hold it: without keys, and without the channels that a request went through. */
export const maskErrorText = (error: unknown): string =>
  maskChannelText(maskSecrets(errorMessage(error)), getErrorRuleTable().vendors).text;
