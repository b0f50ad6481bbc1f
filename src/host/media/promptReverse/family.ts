import type { ChannelRegistry } from '../../channels';
import { resultOf } from '../../resultOf';
import { createMediaJobs, type MediaServices } from '../mediaJobs';
import { muxSourceAudio } from './muxSourceAudio';
import { createReverseJobs } from './reverseJobs';

/** What a film looks and sounds like, for the models that describe it. */
export function registerPromptReverseHandlers(channels: ChannelRegistry, services: MediaServices): void {
  const run = createMediaJobs(services);
  const jobs = createReverseJobs(services.getFfmpegPath);
  channels.handleFrom('promptReverseProbe', (caller, request) =>
    run(caller, tools => jobs.probe(tools, caller, request)),
  );
  channels.handleFrom('promptReverseSceneScores', (caller, request) =>
    run(caller, () => jobs.sceneScores(request)),
  );
  channels.handleFrom('promptReverseExtractFrames', (caller, request) =>
    run(caller, () => jobs.extractFrames(caller, request)),
  );
  channels.handleFrom('promptReverseReadFrames', (caller, request) =>
    run(caller, () => jobs.readFrames(request)),
  );
  channels.handleFrom('promptReverseExtractAudio', (caller, request) =>
    run(caller, () => jobs.extractAudio(request)),
  );
  channels.handle('promptReverseCancel', resultOf(jobs.end));
  channels.handle('promptReverseCleanup', resultOf(jobs.end));
  channels.handleFrom('promptReverseMuxSourceAudio', (caller, request) =>
    run(caller, tools => muxSourceAudio(tools, request)),
  );
}
