import { PromptReverseError } from '../asking/reverseError';
import { createMediaBridge } from '../media/createMediaBridge';
import { readSourcePicture } from '../media/sourcePicture';
import type { RunImage, RunVideo } from './runs';

const runImage: RunImage = async () => {
  throw new PromptReverseError('AI_REQUEST_FAILED', '暂时不能反推图片');
};

const runVideo: RunVideo = async () => {
  throw new PromptReverseError('AI_REQUEST_FAILED', '暂时不能反推视频');
};

/** All that a run needs besides the canvas; tests replace its members. */
export const promptReverseRunner = { runImage, runVideo, createMediaBridge, readSourcePicture };

export type PromptReverseRunner = typeof promptReverseRunner;
