import { createMediaBridge } from '../media/createMediaBridge';
import { readSourcePicture } from '../media/sourcePicture';
import { runImage } from './runImage';
import { runVideo } from './runVideo';

/** The functions that a run needs besides the canvas. Tests replace them. */
export const promptReverseRunner = { runImage, runVideo, createMediaBridge, readSourcePicture };
