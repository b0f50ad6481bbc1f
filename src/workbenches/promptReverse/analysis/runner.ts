import { createMediaBridge } from '../media/createMediaBridge';
import { readSourcePicture } from '../media/sourcePicture';
import { runImage } from './runImage';
import { runVideo } from './runVideo';

/** All that a run needs besides the canvas; tests replace its members. */
export const promptReverseRunner = { runImage, runVideo, createMediaBridge, readSourcePicture };
