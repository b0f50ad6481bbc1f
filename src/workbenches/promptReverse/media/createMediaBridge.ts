import { PromptReverseError } from '../asking/reverseError';
import type { CreateMediaBridge } from './bridge';

export const createMediaBridge: CreateMediaBridge = () => {
  throw new PromptReverseError('MEDIA_READ_FAILED', '暂时不能反推视频');
};
