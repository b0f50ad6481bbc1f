import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import { lowLevelErrorCode } from '@/common/networkFaults';
import { isOfOtherAccount, taskOwner } from '@/models/tasks/storedTask';
import { hasTaskFailed } from '@/models/tasks/taskFailedError';
import { isTransportError } from '@/models/transport/errors';
import { mayBeCharged } from '@/models/transport/failure';
import type { PaidOrder } from '@/models/transport/paidOrder';
import { pause } from '@/models/transport/pause';
import type { Book } from '@/orders/createBook';
import type { OrderKind } from '@/orders/records';
import type { OrderRun, Wish } from '@/orders/run';
import type { PersistentCollection } from '@/storage/collections/persistentCollection';
import type { SoundAnalysis } from '../media/tempo/analyzeAudio';
import type { MusicAudioRef, MusicJob, MusicJobStep, MusicWork } from '../model/musicWork';
import type { MusicGateway } from './gatewayClient';
import type { MusicRequest } from './requests';

export const jobLog = createLog('music/jobRunner');

export const interruptedText = '生成被中断，请重试';

export interface JobCollaborators {
  store: PersistentCollection<MusicWork>;
  now(): number;
  rand(): number;
  api: MusicGateway;
  book: Pick<Book, 'during' | 'giveUp'>;
  media: {
    /** Fails where the file can't be had or stored. */
    persistRemoteAudio(url: string, kind?: 'midi' | 'archive'): Promise<MusicAudioRef>;
    /** The sound as an MP3, which all makers take; with `seconds`, no more than its beginning. */
    asMp3(audio: MusicAudioRef, durationSec?: number, seconds?: number): Promise<MusicAudioRef>;
    stretchAudio(audio: MusicAudioRef, ratio: number, songId: string): Promise<MusicAudioRef>;
    analyzeAudio(audio: MusicAudioRef): Promise<SoundAnalysis>;
  };
  text: {
    genLyrics(modelId: string, prompt: string, style: string, order: PaidOrder): Promise<string>;
    genTitle(modelId: string, prompt: string, order: PaidOrder): Promise<string>;
    suggestBpm(modelId: string, prompt: string, style: string, order: PaidOrder): Promise<number | undefined>;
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
  /** Whether an earlier page has begun the run. */
  isResumed: boolean;
  orders: OrderRun;
  /** The uploads of this run, by the sound's address. */
  publicUrls: Map<string, Promise<string>>;
  /** Further songs of this run that the disk hasn't taken yet. */
  unstored: Set<string>;
}

/** The song is gone, or no longer this chain's: nothing is to be written, and nobody to be told. */
export class ChainStopped extends Error {
  override name = 'ChainStopped';
}

const owns = (chain: ChainKind, song: MusicWork) =>
  chain === 'song' ? song.status === 'generating' : song.stems?.status === 'generating';

/** The song as it is now, as long as the chain may go on with it. What was read before a wait isn't to be trusted. */
export function checkpoint({
  store,
  id,
  signal,
  chain,
}: Pick<SongRun, 'store' | 'id' | 'signal' | 'chain'>): MusicWork {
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
export async function save(
  { store, id }: Pick<SongRun, 'store' | 'id'>,
  changes: Partial<MusicWork>,
): Promise<void> {
  await store.patch(id, changes).catch(error => jobLog.warn('进度未能写入磁盘', error));
}

/** Goes on until the disk has the song, or the user has removed it. */
async function untilStored({ store }: Pick<SongRun, 'store'>, id: string): Promise<void> {
  for (let song = store.get(id); song; song = store.get(id)) {
    try {
      return await store.put(song);
    } catch {
      await pause(outagePauseMs);
    }
  }
}

/** The last word of a chain. Until the disk has all that was made, the book keeps what was ordered. */
export async function saveResult(run: SongRun, changes: Partial<MusicWork>): Promise<void> {
  await save(run, changes);
  for (const id of [...run.unstored, run.id]) await untilStored(run, id);
}

export const withStep = (job: MusicJob, index: number, changes: Partial<MusicJobStep>): MusicJob => ({
  ...job,
  steps: job.steps.map((step, place) => (place === index ? { ...step, ...changes } : step)),
});

async function saveStep(run: SongRun, index: number, changes: Partial<MusicJobStep>): Promise<void> {
  const song = run.store.get(run.id);
  const job = song && jobOf(run.chain, song);
  if (!job) return;
  const changed = withStep(job, index, changes);
  await save(
    run,
    run.chain === 'song' ? { job: changed } : { stems: song.stems && { ...song.stems, job: changed } },
  );
}

const outagePauseMs = 5000;

/** Whether a request didn't reach the other side, or its answer didn't come back. */
function isNetworkLost(error: unknown): boolean {
  if (!(error instanceof Error)) return false;
  if (isTransportError(error)) return error.code !== 'PLATFORM_UNSUPPORTED';
  return lowLevelErrorCode(error.message) !== undefined || isNetworkLost(error.cause);
}

/**
 * Pays for something, or brings what was ordered before. A chain that goes on by itself after a start waits for the
 * network: only who has just pressed a button wants to hear of the failure.
 */
export async function order<Task, Made, Product>(
  run: SongRun,
  kind: OrderKind<Task, Made, Product>,
  wish: Wish<Task, Made>,
): Promise<Product> {
  for (;;) {
    try {
      const product = await run.orders.order(kind, wish);
      checkpoint(run);
      return product;
    } catch (error) {
      checkpoint(run);
      if (!run.isResumed || mayBeCharged(error) || !isNetworkLost(error)) throw error;
      await pause(outagePauseMs);
    }
  }
}

/** Orders the task of a step, and notes it in the song. */
export async function orderTask<Made, Product>(
  run: SongRun,
  index: number,
  kind: OrderKind<string, Made, Product>,
  buildRequest: () => Promise<MusicRequest>,
): Promise<Product> {
  const { name, ...step } = requireJob(run).steps[index] ?? { name: 'generate' };
  const { mode = '' } = (run.chain === 'stems' && checkpoint(run).stems) || {};
  try {
    const product = await order(run, kind, {
      wish: name + mode,
      known: isOfOtherAccount(step) ? undefined : step.taskId,
      async send(payment) {
        const request = await buildRequest();
        checkpoint(run);
        const taskId = await run.api.submit(request, payment);
        await payment.accepted(taskId);
        const { accountId } = taskOwner();
        await saveStep(run, index, { taskId, accountId, submittedAt: run.now() });
        return undefined;
      },
    });
    await saveStep(run, index, { succeeded: true });
    return product;
  } catch (error) {
    // Only a task that has failed may be ordered again.
    if (hasTaskFailed(error))
      await saveStep(run, index, { taskId: undefined, submittedAt: undefined, succeeded: undefined });
    throw error;
  }
}

export const rawErrorText = (error: unknown): string => errorMessage(error, '生成失败');
