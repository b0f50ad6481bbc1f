/*
 * Turns a source video into a film of grey depth pictures. The host prepares the frames; each is
 * then read, estimated, scaled with a range carried over from the frame before, and written back
 * in order, until the host encodes them all. A job id ties these calls together. A module-wide map
 * remembers a job whose encoding failed, so that the next attempt for the same source can go
 * straight to encoding.
 */
import type { DepthHostProgress } from '@/common/bridge/depthVideoApi';
import { failedAt } from '@/common/errors';
import { createLog } from '@/common/log';
import type { HostResult } from '@/common/results';
import { noRootMessage } from '@/common/rootProblems';
import { type ProcessFacet, platformHost } from '@/platform/platformHost';
import { readAddressBlob } from '@/storage/media/assetBytes';
import { toDisplayMediaUrl } from '@/storage/media/displayUrl';
import { resolveStorageRoot } from '@/storage/storageRoot';
import { createDepthEstimator, type DepthEstimator } from '../model/estimateDepth';
import type { DepthProgress } from '../records';
import { type DepthRange, smoothRange, toGreyPixels } from './greyFrame';

const log = createLog('depthVideo');

interface Collaborators {
  bridge: ProcessFacet['depthVideo'];
  createEstimator(): Promise<DepthEstimator>;
  rootPath(): Promise<string | null | undefined>;
  readSource(address: string): Promise<Uint8Array>;
  now(): number;
}

const ofPage = (): Collaborators => ({
  bridge: platformHost.process.depthVideo,
  createEstimator: createDepthEstimator,
  rootPath: () => resolveStorageRoot({ ensureDefault: true }),
  readSource: async address =>
    new Uint8Array(await (await readAddressBlob(toDisplayMediaUrl(address), 'video/mp4')).arrayBuffer()),
  now: Date.now,
});

/**
 * Throws for a failed answer, so that callers can use the fields of a success directly. The host's
 * own error text goes before `text`.
 */
function succeeded<Answer extends HostResult>(answer: Answer, text = '生成失败') {
  if (!answer.success) throw new Error(answer.error || text);
  return answer as Extract<Answer, { success: true }>;
}

interface DepthVideoOrder {
  sourceUrl: string;
  signal: AbortSignal;
  onProgress(progress: DepthProgress): void;
}

/** Jobs by their source, of which the host has all frames but couldn't encode the film, for example on a full disk. */
const unfinished = new Map<string, string>();

/** Makes a film that shows the depth of another, frame by frame. Answers the new file's path. */
export async function makeDepthVideo(
  { sourceUrl, signal, onProgress }: DepthVideoOrder,
  { bridge, createEstimator, rootPath, readSource, now } = ofPage(),
): Promise<string> {
  // Clearing the map gives a kept job just one more attempt, unless `encode` fails again and puts
  // it back.
  const earlier = unfinished.get(sourceUrl);
  unfinished.clear();
  // The id can change below. The listener and the helpers read the variable at each call, so they
  // follow the change.
  let jobId = earlier ?? `depth-${now()}`;
  let highest = 0;
  function report({ percent, ...progress }: DepthProgress) {
    if (signal.aborted) return;
    // A late, lower value repeats the highest one, so the bar never runs backwards.
    highest = Math.max(highest, Math.floor(Math.min(100, percent)));
    onProgress({ ...progress, percent: highest });
  }
  const stopListening = bridge.onProgress((progress: DepthHostProgress) => {
    if (progress.jobId !== jobId) return;
    const { stage, percent } = progress;
    // Extraction fills 0 to 5 per cent and encoding 95 to 100: a host value of 40 becomes 2 in the
    // first and 97 in the second.
    report({ stage, percent: (stage === 'extract' ? 0 : 95) + 0.05 * percent });
  });
  /** Rejects when the job is cancelled, as the awaited work may never end. */
  const cancelled = new Promise<never>((_, reject) =>
    signal.addEventListener('abort', () => reject(signal.reason), { once: true }),
  );
  // Without this handler, an abort while nothing is raced against the promise would be an
  // unhandled rejection.
  cancelled.catch(() => {});
  async function unlessCancelled<Result>(work: Promise<Result>): Promise<Result> {
    const result = await Promise.race([work, cancelled]);
    // The work can win the race although the signal has aborted in the meantime.
    signal.throwIfAborted();
    return result;
  }
  // Declared out here so that `finally` can reach an estimator that is still loading.
  let creating: Promise<DepthEstimator> | undefined;

  async function prepare() {
    const request = { jobId, sourcePath: sourceUrl, precision: 'balanced' };
    const answer = await unlessCancelled(bridge.prepare(request));
    // Only `needsBytes` leads to a second request, with the video's bytes under the same job id.
    // Any other failure throws here.
    if (answer.success || !answer.needsBytes) return succeeded(answer).info;
    const videoData = await unlessCancelled(readSource(sourceUrl));
    return succeeded(await unlessCancelled(bridge.prepare({ ...request, videoData }))).info;
  }

  async function encode(root: string) {
    const answer = await unlessCancelled(bridge.encode({ jobId, rootPath: root }));
    // Noted before `succeeded` throws, as the `catch` block below looks into the map to decide
    // whether the host may delete the frames.
    if (!answer.success) unfinished.set(sourceUrl, jobId);
    const { path } = succeeded(answer);
    report({ stage: 'encode', percent: 100 });
    return path;
  }

  try {
    // A listener added after the abort would never be called, so this case needs its own check.
    signal.throwIfAborted();
    // Checked before the long work, which would be lost without a place for its result.
    const root = await unlessCancelled(rootPath());
    if (!root) throw new Error(noRootMessage);
    // Reading frame 1 tests whether the host still has the kept job. If it hasn't, everything
    // starts over under a new id.
    if (earlier && (await unlessCancelled(bridge.readFrame({ jobId, index: 1 }))).success)
      return await encode(root);
    jobId = `depth-${now()}`;
    const { frameCount } = await prepare();
    creating = createEstimator();
    const estimator = await unlessCancelled(creating);
    const start = now();
    let range: DepthRange | undefined;
    for (let index = 1; index <= frameCount; index++) {
      const { data: png } = succeeded(await unlessCancelled(bridge.readFrame({ jobId, index })));
      const depth = await unlessCancelled(estimator.estimate(png)).catch(error => {
        // A cancelled job keeps its own reason instead of being reported as a failed frame.
        signal.throwIfAborted();
        throw failedAt(`第 ${index} 帧计算失败`, error);
      });
      range = smoothRange(depth.data, range);
      const pixels = toGreyPixels(depth.data, range);
      const frame = { jobId, index, width: depth.width, height: depth.height, pixels };
      succeeded(await unlessCancelled(bridge.writeFrame(frame)), `第 ${index} 帧写入失败`);
      const elapsed = Math.max((now() - start) / 1000, 0.001);
      // With 20 of 100 frames done in 10 seconds, the rate is 2 per second and the other 80 take
      // 40 seconds.
      const etaSeconds = Math.round((frameCount - index) / (index / elapsed));
      // The frames fill 5 to 95 per cent: frame 50 of 200 gives 27.5, which is reported as 27.
      const percent = 5 + (90 * index) / frameCount;
      report({ stage: 'depth', percent, frame: index, frameCount, etaSeconds });
    }
    return await encode(root);
  } catch (error) {
    // The host deletes the job's files, unless they are kept for another attempt.
    if (!unfinished.has(sourceUrl))
      bridge.cancel({ jobId }).catch(cause => log.warn('通知主进程清理任务失败', jobId, cause));
    throw error;
  } finally {
    // A model that is still loading is disposed when it is ready.
    creating?.then(({ dispose }) => dispose()).catch(() => {});
    stopListening();
  }
}
