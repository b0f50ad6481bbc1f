/*
 * Binds the calls about taking films apart to one shared set of jobs, so what the probe opens is
 * found by the later calls. Putting a source's sound under a generated film stands apart: it needs
 * no job opened before.
 */
import type { ChannelRegistry } from '../../channels';
import { resultOf } from '../../resultOf';
import { createMediaJobs, type MediaServices } from '../mediaJobs';
import { muxSourceAudio } from './muxSourceAudio';
import { createReverseJobs } from './reverseJobs';

/** What a film looks and sounds like, for the models that describe it. */
export function registerPromptReverseHandlers(channels: ChannelRegistry, services: MediaServices): void {
  const byJob = createMediaJobs(services);
  const jobs = createReverseJobs(services.getFfmpegPath);
  channels.handleFrom('promptReverseProbe', byJob(jobs.probe));
  channels.handleFrom('promptReverseSceneScores', byJob(jobs.sceneScores));
  channels.handleFrom('promptReverseExtractFrames', byJob(jobs.extractFrames));
  channels.handleFrom('promptReverseReadFrames', byJob(jobs.readFrames));
  channels.handleFrom('promptReverseExtractAudio', byJob(jobs.extractAudio));
  // Cancelling and cleaning up are the same act: stop the job's work, then remove its folder.
  channels.handle('promptReverseCancel', resultOf(jobs.end));
  channels.handle('promptReverseCleanup', resultOf(jobs.end));
  channels.handleFrom('promptReverseMuxSourceAudio', byJob(muxSourceAudio));
}
