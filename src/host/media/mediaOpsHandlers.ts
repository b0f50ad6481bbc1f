import type { ChannelRegistry } from '../channels';
import { resultOf } from '../resultOf';
import { concatAudio, editAudio } from './audioJobs';
import { createKouboComposer } from './koubo/compose';
import { loopKouboVideo } from './koubo/loop';
import { createMediaJobs, type MediaServices } from './mediaJobs';
import { mergeVideos } from './merge';
import { composeMusicVideo } from './musicVideo';
import {
  extractAudio,
  extractAudioTrack,
  extractVideoThumbnail,
  imageToMp4,
  probeVideoMeta,
  trimVideo,
} from './simpleJobs';
import { createVideoTranscoder } from './transcode';

/** What ffmpeg does for the page. */
export function registerMediaOpsHandlers(channels: ChannelRegistry, services: MediaServices): void {
  const byJob = createMediaJobs(services);
  const transcoder = createVideoTranscoder();
  const composer = createKouboComposer();
  channels.handleFrom(
    'transcodeVideo',
    byJob((tools, request, caller) =>
      transcoder.transcode(tools, request, progress => caller.push('onVideoTranscodeProgress', progress)),
    ),
  );
  channels.handle('cancelVideoTranscode', resultOf(transcoder.cancel));
  channels.handleFrom('trimVideo', byJob(trimVideo));
  channels.handleFrom('mergeVideos', byJob(mergeVideos));
  channels.handleFrom('imageToMp4', byJob(imageToMp4));
  channels.handleFrom('extractAudio', byJob(extractAudio));
  channels.handleFrom('extractAudioTrack', byJob(extractAudioTrack));
  channels.handleFrom('editAudio', byJob(editAudio));
  channels.handleFrom('concatAudio', byJob(concatAudio));
  channels.handleFrom('loopKouboVideo', byJob(loopKouboVideo));
  channels.handleFrom(
    'composeMusicVideo',
    byJob((tools, request) => composeMusicVideo(tools, request, services.storage)),
  );
  channels.handleFrom(
    'composeKoubo',
    byJob((tools, request, caller) =>
      composer.compose(tools, request, percent =>
        caller.push('onKouboComposeProgress', { nodeId: request.nodeId, percent }),
      ),
    ),
  );
  channels.handle('cancelKouboCompose', resultOf(composer.cancel));
  channels.handleFrom('probeVideoMeta', byJob(probeVideoMeta));
  channels.handleFrom('extractVideoThumbnail', byJob(extractVideoThumbnail));
}
