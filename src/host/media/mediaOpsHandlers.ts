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
  const run = createMediaJobs(services);
  const transcoder = createVideoTranscoder();
  const composer = createKouboComposer();
  channels.handleFrom('transcodeVideo', (caller, request) =>
    run(caller, tools =>
      transcoder.transcode(tools, request, progress => caller.push('onVideoTranscodeProgress', progress)),
    ),
  );
  channels.handle('cancelVideoTranscode', resultOf(transcoder.cancel));
  channels.handleFrom('trimVideo', (caller, request) => run(caller, tools => trimVideo(tools, request)));
  channels.handleFrom('mergeVideos', (caller, request) => run(caller, tools => mergeVideos(tools, request)));
  channels.handleFrom('imageToMp4', (caller, request) => run(caller, tools => imageToMp4(tools, request)));
  channels.handleFrom('extractAudio', (caller, request) =>
    run(caller, tools => extractAudio(tools, request)),
  );
  channels.handleFrom('extractAudioTrack', (caller, request) =>
    run(caller, tools => extractAudioTrack(tools, request)),
  );
  channels.handleFrom('editAudio', (caller, request) => run(caller, tools => editAudio(tools, request)));
  channels.handleFrom('concatAudio', (caller, request) => run(caller, tools => concatAudio(tools, request)));
  channels.handleFrom('loopKouboVideo', (caller, request) =>
    run(caller, tools => loopKouboVideo(tools, request, caller)),
  );
  channels.handleFrom('composeMusicVideo', (caller, request) =>
    run(caller, tools => composeMusicVideo(tools, request, services.storage)),
  );
  channels.handleFrom('composeKoubo', (caller, request) =>
    run(caller, tools =>
      composer.compose(tools, request, percent =>
        caller.push('onKouboComposeProgress', { nodeId: request.nodeId, percent }),
      ),
    ),
  );
  channels.handle('cancelKouboCompose', resultOf(composer.cancel));
  channels.handleFrom('probeVideoMeta', (caller, request) =>
    run(caller, tools => probeVideoMeta(tools, request)),
  );
  channels.handleFrom('extractVideoThumbnail', (caller, address) =>
    run(caller, tools => extractVideoThumbnail(tools, address)),
  );
}
