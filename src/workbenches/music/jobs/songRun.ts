import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import { lowLevelErrorCode } from '@/common/networkFaults';
import type { GatewayTaskStatus } from '@/models/tasks/gatewayTask';
import { hasTaskFailed } from '@/models/tasks/taskFailedError';
import { classifyDeliveryOutcome } from '@/models/transport/deliveryOutcome';
import { isTransportError } from '@/models/transport/errors';
import { markOutcomeText } from '@/models/transport/failure';
import { pause } from '@/models/transport/pause';
import type { PersistentCollection } from '@/storage/collections/persistentCollection';
import type { SoundAnalysis } from '../media/tempo/analyzeAudio';
import type { MusicAudioRef, MusicJob, MusicJobStep, MusicWork } from '../model/musicWork';
import type { MusicGateway } from './gatewayClient';
import type { MusicRequest } from './requests';

export const jobLog = createLog('music/jobRunner');

/** Whether a step that was cut off had already been paid for is nowhere written: the mark says so to whoever reads it. */
export const interruptedOrder = markOutcomeText('生成在提交时被中断');
export const interruptedText = '生成被中断，请重试';

/** How long a step waits for its task before the user is asked whether to go on. */
const longestWait = 30 * 60 * 1000;

export interface JobCollaborators {
  store: PersistentCollection<MusicWork>;
  now(): number;
  rand(): number;
  api: MusicGateway;
  media: {
    /** Keeps the maker's link when there is no way to store the file. */
    persistRemoteAudio(url: string, kind?: 'midi' | 'archive'): Promise<MusicAudioRef>;
    stretchAudio(audio: MusicAudioRef, ratio: number, songId: string): Promise<MusicAudioRef>;
    analyzeAudio(audio: MusicAudioRef): Promise<SoundAnalysis>;
  };
  text: {
    genLyrics(modelId: string, prompt: string, style: string): Promise<string>;
    genTitle(modelId: string, prompt: string): Promise<string>;
    suggestBpm(modelId: string, prompt: string, style: string): Promise<number | undefined>;
  };
  /** Holds the song for one chain at a time, in all windows. */
  withLock<Result>(name: string, work: () => Promise<Result>): Promise<Result>;
}

export type ChainKind = 'song' | 'stems';

/** One chain of steps that works on a song. */
export interface SongRun extends JobCollaborators {
  id: string;
  chain: ChainKind;
  signal: AbortSignal;
  /** The step at which an interrupted chain was found. */
  resumeIndex?: number;
  /** What was uploaded during this run, by the sound's address. */
  publicUrls: Map<string, Promise<string>>;
}

/** The song is gone, or no longer this chain's: nothing is to be written, and nobody to be told. */
export class ChainStopped extends Error {
  override name = 'ChainStopped';
}

const owns = (chain: ChainKind, song: MusicWork) =>
  chain === 'song' ? song.status === 'generating' : song.stems?.status === 'generating';

/** The song as it is now, as long as the chain may go on with it. What was read before a wait isn't to be trusted. */
export function checkpoint({ store, id, signal, chain }: SongRun): MusicWork {
  const song = store.get(id);
  if (!song || signal.aborted || !owns(chain, song)) throw new ChainStopped();
  return song;
}

const jobOf = (chain: ChainKind, song: MusicWork) => (chain === 'song' ? song.job : song.stems?.job);

export function requireJob(run: SongRun): MusicJob {
  const job = jobOf(run.chain, checkpoint(run));
  if (!job) throw new ChainStopped();
  return job;
}

/** A disk that is full must not cost a song that is paid for: it lives on in the page. */
export async function save({ store, id }: SongRun, changes: Partial<MusicWork>): Promise<void> {
  await store.patch(id, changes).catch(error => jobLog.warn('进度未能写入磁盘', error));
}

export const withStep = (job: MusicJob, index: number, changes: Partial<MusicJobStep>): MusicJob => ({
  ...job,
  steps: job.steps.map((step, place) => (place === index ? { ...step, ...changes } : step)),
});

export async function saveStep(run: SongRun, index: number, changes: Partial<MusicJobStep>): Promise<void> {
  const song = run.store.get(run.id);
  const job = song && jobOf(run.chain, song);
  if (!job) return;
  const changed = withStep(job, index, changes);
  await save(
    run,
    run.chain === 'song' ? { job: changed } : { stems: song.stems && { ...song.stems, job: changed } },
  );
}

export const forgetTask = { taskId: undefined, submittedAt: undefined, succeeded: undefined } as const;

const outagePauseMs = 5000;

/** Nothing reached the other side, or no answer came back. */
export function isNetworkLost(error: unknown): boolean {
  if (!(error instanceof Error)) return false;
  if (isTransportError(error)) return error.code !== 'PLATFORM_UNSUPPORTED';
  return lowLevelErrorCode(error.message) !== undefined || isNetworkLost(error.cause);
}

/** Tries again while there is no network, as long as a task would be waited for. */
export async function awaitNetwork<Result>(
  run: SongRun,
  work: () => Promise<Result>,
  mayRepeat: (error: unknown) => boolean,
): Promise<Result> {
  const end = run.now() + longestWait;
  for (;;) {
    try {
      return await work();
    } catch (error) {
      if (run.now() > end || !mayRepeat(error)) throw error;
      await pause(outagePauseMs);
      checkpoint(run);
    }
  }
}

/** Only a chain that goes on by itself after a start waits: who has just pressed a button wants to hear of the failure. */
export const throughOutage = <Result>(
  run: SongRun,
  work: () => Promise<Result>,
  mayRepeat = isNetworkLost,
): Promise<Result> => (run.resumeIndex === undefined ? work() : awaitNetwork(run, work, mayRepeat));

const neverArrived = (error: unknown) => classifyDeliveryOutcome(error) === 'not-delivered';

/** Orders a task, or finds the one that was ordered, and waits until it is done. */
export async function runTask(
  run: SongRun,
  index: number,
  buildRequest: () => Promise<MusicRequest>,
): Promise<GatewayTaskStatus> {
  const { store, id, now, api, resumeIndex, signal } = run;
  const found = requireJob(run).steps[index];
  if (!found?.taskId) {
    if (resumeIndex === index) throw new Error(interruptedOrder);
    const request = await buildRequest();
    checkpoint(run);
    // Should the studio end now, this place must be found again: else the step before would order once more.
    await store.patch(id, {});
    checkpoint(run);
    const taskId = await throughOutage(run, () => api.submit(request), neverArrived);
    await saveStep(run, index, { taskId, submittedAt: now() });
  } else if (resumeIndex === index) {
    await saveStep(run, index, { resumedAt: now() });
  }

  const job = requireJob(run);
  const { taskId = '', submittedAt = job.startedAt, resumedAt = 0, succeeded } = job.steps[index] ?? {};
  const deadline = Math.max(submittedAt, resumedAt) + longestWait;
  const task = await api.wait(taskId, { deadline, signal }).catch(async error => {
    // Only then may it be ordered again.
    if (hasTaskFailed(error)) await saveStep(run, index, forgetTask);
    throw error;
  });
  checkpoint(run);
  if (!succeeded) await saveStep(run, index, { succeeded: true });
  return task;
}

export const rawErrorText = (error: unknown): string => errorMessage(error, '生成失败');
