import { errorMessage } from '@/common/errors';
import { createListeners } from '@/common/listeners';
import { createLog } from '@/common/log';
import { maskSecrets } from '@/common/redact';
import { isOfOtherAccount } from '@/models/tasks/storedTask';
import { hasTaskFailed } from '@/models/tasks/taskFailedError';
import type { Book } from '@/orders/createBook';
import type { OrderRun } from '@/orders/run';
import { orderBook } from '@/orders/services';
import { joinHeldRecords } from '@/storage/collections/heldRecords';
import { withJobLock } from '@/storage/jobLock';
import {
  type ClipTask,
  isPendingClip,
  type NewAvatarInput,
  type PendingClip,
  type PendingClipRequest,
  pendingPrefix,
  type SampleClip,
  type SampleClipInput,
} from '../records';
import { type AvatarPersistence, avatarPersistence } from './persistence';

const log = createLog('pendingClips');

/** The error of a job that ended with the studio, before anybody knew its task. */
export const interruptedMessage = 'Tavrel 关闭时还没有生成完，请重试。';
/** Jobs of earlier versions have it in other words. */
export const wasInterrupted = (error: string): boolean =>
  [interruptedMessage, '软件关闭时还没生成完，请重试。'].includes(error);
const unsavedMessage = '软件关闭时底片已生成、还没存进数字人库，点重试即可存入';
const refusedMessage = '存入数字人库失败：数字人数量已达上限，或本机存储写入被拒绝。';
const otherAccountMessage = '这次生成是用另一个账号提交的。请登录那个账号，再点「重试」取回结果。';

export interface ClipRun {
  /** Pays for what the clip is made of. */
  run: OrderRun;
  /** The task that was ordered before: it is asked for, and nothing is ordered again. */
  task?: ClipTask;
  /** Stores an ordered task before anybody waits for it. */
  onTask(task: ClipTask): Promise<void>;
}

export type GenerateClip = (input: SampleClipInput, run: ClipRun) => Promise<SampleClip>;

export interface PendingClipOptions {
  /** Null for none; by default the page's database. */
  persistence?: AvatarPersistence | null;
  generate: GenerateClip;
  /** Adds it to the library; false when that refuses. */
  save(avatar: NewAvatarInput): Promise<boolean>;
  isSaved?(clip: SampleClip): boolean;
  /** Hears of every job that has ended, well or not. */
  notify?(job: PendingClip): void;
  book?: Pick<Book, 'during' | 'isBegun' | 'giveUp'>;
  lock?: typeof withJobLock;
  now?(): number;
}

export interface PendingClipStore {
  /** The oldest first. The same list until something changes. */
  list(): readonly PendingClip[];
  get(id: string): PendingClip | undefined;
  /** Reads the stored jobs, and goes on with those that were begun. After a load that failed, it tries again. */
  hydrate(): Promise<void>;
  /** Goes on with what waited for its account. */
  resume(): void;
  start(request: PendingClipRequest): string;
  /** Tries a failed job again. */
  retry(id: string): void;
  /** Removes a job that doesn't run. */
  dismiss(id: string): void;
  subscribe(listener: (jobs: readonly PendingClip[]) => void): () => void;
  onSettled(listener: (job: PendingClip) => void): () => void;
  /** Ends with the writes that were begun before. */
  settled(): Promise<void>;
}

/** Whether a job waits until the account that pays for it is logged in. */
export const waitsForAccount = ({ status, task }: PendingClip): boolean =>
  status === 'running' && task !== undefined && isOfOtherAccount(task);

function avatarOf({ name, voiceId, coverUrl, input, lineage }: PendingClipRequest, clip: SampleClip) {
  const { originKind, originUrl, script, driver, motion } = input;
  return {
    name,
    imageUrl: coverUrl,
    voiceId,
    sourceKind: 'video',
    videoUrl: clip.videoUrl,
    ...(clip.isUnhosted && { isUnhosted: true, ownCopy: clip.ownCopy }),
    ...((clip.videoSec ?? 0) > 0 && { videoSec: clip.videoSec }),
    originKind,
    originUrl,
    sampleScript: script,
    ...(originKind === 'image' && driver && { driver }),
    ...(motion && { motion }),
    ...lineage,
  } satisfies NewAvatarInput;
}

type RunCause = 'new' | 'retry' | 'restart';

/** The digital humans in the making. Each is paid for once: its task is stored before anybody waits for it. */
export function createPendingClipStore({
  persistence = avatarPersistence(),
  generate,
  save,
  isSaved = () => false,
  notify,
  book = orderBook,
  lock = withJobLock,
  now = Date.now,
}: PendingClipOptions): PendingClipStore {
  const listeners = createListeners<[readonly PendingClip[]]>();
  const endings = createListeners<[PendingClip]>();
  /** Jobs with a run in this window, which may still wait for the one in another window. */
  const active = new Set<string>();
  /** The ids of the jobs in the database. */
  const stored = new Set<string>();
  let jobs: readonly PendingClip[] = [];
  let loading: Promise<void> | undefined;
  let writes: Promise<unknown> = Promise.resolve();
  let sequence = 0;
  joinHeldRecords(() => jobs);

  const find = (id: string) => jobs.find(job => job.id === id);

  function show(changed: readonly PendingClip[]) {
    jobs = changed;
    listeners.call(jobs);
  }

  function write(id: string, job?: PendingClip): Promise<void> {
    const written = writes.then(async () => {
      try {
        if (job && job.status !== 'done') {
          await persistence?.put(job);
          stored.add(id);
        } else {
          stored.delete(id);
          await persistence?.remove(id);
        }
      } catch (error) {
        log.error(`任务 ${id} 落盘失败（OrvexaAvatarDB/avatars）`, error);
      }
    });
    writes = written;
    return written;
  }

  async function change(id: string, changes: Partial<PendingClip>): Promise<void> {
    const old = find(id);
    if (!old) return;
    const job = { ...old, ...changes };
    show(jobs.map(other => (other.id === id ? job : other)));
    await write(id, job);
  }

  /** The job as it is stored, which another window may have changed; nothing when it is gone. */
  async function readStored(job: PendingClip): Promise<PendingClip | undefined> {
    if (!persistence || !stored.has(job.id)) return job;
    const found = await persistence.load(job.id).catch(() => job);
    return isPendingClip(found) ? found : undefined;
  }

  /** A job's state after a start of the studio, if nobody runs it. */
  async function afterRestart(job: PendingClip): Promise<PendingClip> {
    if (job.status !== 'running') return job;
    if (job.clip) return { ...job, status: 'failed', error: unsavedMessage };
    const isKnown = job.task || (await book.isBegun({ id: job.id }));
    return isKnown ? job : { ...job, status: 'failed', error: interruptedMessage };
  }

  async function make(job: PendingClip, isResumed: boolean): Promise<Partial<PendingClip>> {
    const { id, request, task } = job;
    let { clip } = job;
    const mayBeSaved = clip !== undefined;
    if (!clip) {
      if (task && isOfOtherAccount(task)) throw new Error(otherAccountMessage);
      clip = await book.during({ id }, { isResumed }, async run => {
        const onTask = (ordered: ClipTask) => change(id, { task: ordered });
        const made = await generate(request.input, { run, task, onTask });
        await change(id, { clip: made });
        return made;
      });
    }
    const isThere = (mayBeSaved && isSaved(clip)) || (await save(avatarOf(request, clip)));
    return isThere ? { status: 'done', error: undefined } : { status: 'failed', error: refusedMessage };
  }

  const failureOf = (error: unknown): Partial<PendingClip> => ({
    status: 'failed',
    error: maskSecrets(errorMessage(error)) || '生成失败，请重试。',
    // Whatever else went wrong says nothing about the task: it is asked for again.
    ...(hasTaskFailed(error) && { task: undefined }),
  });

  async function runLocked(id: string, cause: RunCause): Promise<void> {
    const shown = find(id);
    if (shown?.status !== 'running') return;
    const found = cause === 'new' ? shown : await readStored(shown);
    if (!found) {
      stored.delete(id);
      show(jobs.filter(job => job.id !== id));
      return;
    }
    const job: PendingClip =
      cause === 'restart' ? await afterRestart(found) : { ...found, status: 'running', error: undefined };
    await change(id, job);
    if (job.status !== 'running') return;
    const outcome = await make(job, cause === 'restart').catch(failureOf);
    await change(id, outcome);
    const ended = find(id);
    if (!ended) return;
    notify?.(ended);
    endings.call(ended);
  }

  /** Runs a job. One that is locked runs in another window: this one waits, and finds what became of it. */
  async function run(id: string, cause: RunCause): Promise<void> {
    active.add(id);
    try {
      await lock(`avatar-clip:${id}`, () => runLocked(id, cause));
    } catch (error) {
      log.error(`任务 ${id} 中断`, error);
    } finally {
      active.delete(id);
    }
  }

  function resume() {
    for (const job of jobs) {
      if (job.status === 'running' && !active.has(job.id) && !waitsForAccount(job))
        void run(job.id, 'restart');
    }
  }

  async function load() {
    let loaded: PendingClip[];
    try {
      loaded = ((await persistence?.loadAll()) ?? []).filter(isPendingClip);
    } catch (error) {
      log.warn('读回任务失败，当空表', error);
      loading = undefined;
      return;
    }
    const found = loaded.filter(({ id }) => !find(id)).sort((a, b) => a.createdAt - b.createdAt);
    if (found.length === 0) return;
    for (const { id } of found) stored.add(id);
    show([...found, ...jobs]);
    resume();
  }

  return {
    list: () => jobs,
    get: find,
    hydrate() {
      loading ??= load();
      return loading;
    },
    resume,
    start(request) {
      const createdAt = now();
      const id = `${pendingPrefix}${createdAt.toString(36)}_${++sequence}`;
      const job: PendingClip = { id, status: 'running', createdAt, request };
      show([...jobs, job]);
      // The run stores it, so that no other window finds it unlocked.
      void run(id, 'new');
      return id;
    },
    retry(id) {
      if (find(id)?.status !== 'failed') return;
      // The run writes the job, once it is known that no other window has made it.
      show(jobs.map(job => (job.id === id ? { ...job, status: 'running', error: undefined } : job)));
      void run(id, 'retry');
    },
    dismiss(id) {
      const job = find(id);
      if (!job || job.status === 'running') return;
      show(jobs.filter(other => other !== job));
      void write(id);
      void book.giveUp(place => place.id === id).catch(error => log.error(error));
    },
    subscribe: listeners.add,
    onSettled: endings.add,
    settled: async () => void (await writes),
  };
}
