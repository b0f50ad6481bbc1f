/*
 * Connects the pages' calls to two sets of model files and to the films of depth. Each set reports
 * its state to the pages through `pushStatus`; the runtime is also fetched by itself a while after
 * the start, the depth model only when a page asks. A set that isn't offered answers with a fixed
 * failure, so the calls work either way.
 */
import type { ModelFileStatus } from '@/common/bridge/depthVideoApi';
import type { ChannelRegistry } from '../../channels';
import { resultOf } from '../../resultOf';
import type { HostServices } from '../../services';
import { createDepthVideos } from './depthVideos';
import { createModelFileSet, type ModelFileSet, type ModelFileSetOptions } from './modelFileSet';
import { modelSetsOf } from './modelSets';

const pushIntervalMs = 250;
/** By then the studio has started, and the download is in nobody's way. */
const runtimeDelayMs = 60_000;

/** Pages hear of each new state, and of the percentages between only now and then. */
function pushStatus(set: ModelFileSet, push: (status: ModelFileStatus) => void) {
  let last = { state: '', at: 0 };
  set.onChange(status => {
    // Drops only a repeat of the last state within 250 ms. A change of state, such as to ready or
    // failed, goes out at once.
    if (status.state === last.state && Date.now() - last.at < pushIntervalMs) return;
    last = { state: status.state, at: Date.now() };
    push(status);
  });
}

const notOffered = (): ModelFileStatus => ({
  state: 'failed',
  percent: 0,
  error: '这个版本不包含黑白深度视频所需的组件',
});

/** Models that run on this machine, and films of depth that are made with them. */
export function registerDepthVideoHandlers(channels: ChannelRegistry, services: HostServices): void {
  const open = (options: ModelFileSetOptions | undefined) => options && createModelFileSet(options);
  const sets = modelSetsOf(services);
  const [runtime, depth] = [open(sets.runtime), open(sets.depth)];
  // `unref` keeps the waiting timer from holding the process open.
  if (runtime) setTimeout(() => void runtime.ensure(), runtimeDelayMs).unref();
  // Doesn't wait for the download: the page gets the state right after the start and hears the
  // rest through the pushes.
  const begin = (set: ModelFileSet | undefined) => () => {
    void set?.ensure();
    return set?.getStatus() ?? notOffered();
  };
  if (runtime) pushStatus(runtime, status => services.tellPages('aiModels.onStatus', status));
  if (depth) pushStatus(depth, status => services.tellPages('depthVideo.onModelStatus', status));
  channels.handle('aiModels.getStatus', () => runtime?.getStatus() ?? notOffered());
  channels.handle('aiModels.ensure', begin(runtime));
  channels.handle('depthVideo.ensureModel', begin(depth));

  const films = createDepthVideos(services);
  // `prepare` and `encode` go through `handleFrom` because they need the caller, to whom they push
  // progress.
  channels.handleFrom('depthVideo.prepare', resultOf(films.prepare));
  channels.handle('depthVideo.readFrame', resultOf(films.readFrame));
  channels.handle('depthVideo.writeFrame', resultOf(films.writeFrame));
  channels.handleFrom('depthVideo.encode', resultOf(films.encode));
  channels.handle('depthVideo.cancel', resultOf(films.cancel));
}
