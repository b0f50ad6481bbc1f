import type { MediaJobAnswer } from '@/common/bridge/mediaOpsApi';
import { errorMessage } from '@/common/errors';
import type { ChannelRegistry } from '../channels';
import { resultOf } from '../resultOf';
import type { HostServices } from '../services';
import { createFfmpeg } from './ffmpeg';
import { JobFailure, type MediaTools } from './jobFiles';
import { mergeVideos } from './merge';
import {
  extractAudio,
  extractAudioTrack,
  extractVideoThumbnail,
  imageToMp4,
  probeVideoMeta,
  trimVideo,
} from './simpleJobs';
import { createVideoTranscoder } from './transcode';

async function answer<Payload extends object>(job: () => Promise<Payload>): Promise<MediaJobAnswer<Payload>> {
  try {
    return { success: true, ...(await job()) };
  } catch (error) {
    return { success: false, error: errorMessage(error), ...(error instanceof JobFailure && error.marks) };
  }
}

/** What ffmpeg does for the page. */
export function registerMediaOpsHandlers(
  channels: ChannelRegistry,
  {
    storage,
    paths,
    getFfmpegPath,
  }: Pick<HostServices, 'storage' | 'getFfmpegPath'> & { paths: { temp: string } },
): void {
  const tools: MediaTools = { ffmpeg: createFfmpeg(getFfmpegPath), storage, tempRoot: paths.temp };
  const transcoder = createVideoTranscoder(tools);
  channels.handleFrom('transcodeVideo', (caller, request) =>
    answer(() =>
      transcoder.transcode(request, progress => caller.push('onVideoTranscodeProgress', progress)),
    ),
  );
  channels.handle('cancelVideoTranscode', resultOf(transcoder.cancel));
  channels.handle('trimVideo', request => answer(() => trimVideo(tools, request)));
  channels.handle('mergeVideos', request => answer(() => mergeVideos(tools, request.videoData)));
  channels.handle('imageToMp4', request => answer(() => imageToMp4(tools, request)));
  channels.handle('extractAudio', request => answer(() => extractAudio(tools, request)));
  channels.handle('extractAudioTrack', request => answer(() => extractAudioTrack(tools, request.videoData)));
  channels.handle('probeVideoMeta', request => answer(() => probeVideoMeta(tools, request.filePath)));
  channels.handle('extractVideoThumbnail', address => answer(() => extractVideoThumbnail(tools, address)));
}
