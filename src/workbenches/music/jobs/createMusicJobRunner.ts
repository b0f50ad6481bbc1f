/*
 * Starts, resumes, retries and cancels the background chains that make a song or split it into
 * tracks. A public method passes a `prepare` step to `startChain`, which takes the song's lock,
 * lets `prepare` check and store the record, and only then runs the chain. Callers get their
 * answer once the record is stored, while the chain goes on under the lock. Progress lives in the
 * stored record, which is what lets `resumeAll` pick up after a reload. Downloads of remote files
 * share the same locks and the `ends` map.
 */
import { createSerialQueue } from '@/common/async';
import { newTimedId } from '@/common/recordId';
import { maskSecrets } from '@/common/redact';
import { humanizeErrorText } from '@/models/errors/errorText';
import { withWayToGoOn } from '@/models/tasks/schedule';
import { planCreate, planRemix } from '../model/chains';
import { randomCover } from '../model/covers';
import { referenceProblem } from '../model/engines';
import { remixTitle, stepLabel } from '../model/labels';
import type {
  CreateSongInput,
  MusicJobStep,
  MusicStems,
  MusicStepName,
  MusicWork,
  RemixSongInput,
} from '../model/musicWork';
import { snapshotOf } from '../model/sources';
import { hasRemoteMedia } from '../model/unfinished';
import { backfillSong } from './backfill';
import { isFinished, planRetry, waitAgain } from './retrySteps';
import {
  type ChainKind,
  ChainStopped,
  checkpoint,
  interruptedText,
  type JobCollaborators,
  jobLog,
  rawErrorText,
  requireJob,
  type SongRun,
  save,
  saveResult,
  withStep,
} from './songRun';
import { runStep, splitSong } from './steps';

/**
 * Works through the job's steps, reading the song anew on each round. A step's result and the move
 * to the next index go into one save, so a resumed chain never finds one without the other.
 */
async function runSongChain(run: SongRun): Promise<void> {
  for (;;) {
    const song = checkpoint(run);
    const { job } = song;
    if (!job) throw new Error(interruptedText);
    const index = job.current;
    const step = job.steps[index];
    if (!step) return saveResult(run, { status: 'done', job: undefined, phase: undefined });
    const phase = stepLabel(step.name);
    if (song.phase !== phase) await save(run, { phase });
    // A finished step is passed over without running, as happens when a retry keeps earlier
    // results.
    const outcome = isFinished(step) ? {} : await runStep(run, index, step);
    // The job is asked for again, because it may have been saved anew while the step ran.
    const moved = { ...withStep(requireJob(run), index, outcome.step ?? {}), current: index + 1 };
    await save(run, { ...outcome.record, job: moved });
  }
}

/**
 * The stems are built afresh rather than spread from the old ones, so the job and the tracks kept
 * from an earlier split go once the new ones are there.
 */
async function runStemsChain(run: SongRun): Promise<void> {
  const made = await splitSong(run);
  const { stems } = checkpoint(run);
  if (stems) await saveResult(run, { stems: { mode: stems.mode, status: 'done', ...made } });
}

export function createMusicJobRunner(collaborators: JobCollaborators) {
  const { store, now, rand, withLock, book } = collaborators;
  // One chain for each song, entered before its lock is held and kept until the chain has ended.
  const running = new Map<string, AbortController>();
  // The latest work on each song, chain or download, for those who must wait for it.
  const ends = new Map<string, Promise<void>>();
  const waitingForCopy = new Set<string>();
  const enqueue = createSerialQueue();

  // Secrets are masked first, since both the raw text and the readable reason end up in the
  // record. Failed stems keep their job, where `startStems` later looks for a task that was
  // already ordered.
  async function writeFailure(chain: ChainKind, id: string, error: unknown) {
    const raw = maskSecrets(rawErrorText(error));
    const failReason = withWayToGoOn(humanizeErrorText(raw), '点「重试」继续等');
    const { stems } = store.get(id) ?? {};
    const changes: Partial<MusicWork> =
      chain === 'song'
        ? { status: 'failed', failReason, failRaw: raw, phase: undefined }
        : { stems: stems && { ...stems, status: 'failed', failReason } };
    await store.patch(id, changes).catch(cause => jobLog.error('链路收尾异常', cause));
  }

  async function runChain(run: Omit<SongRun, 'orders'>) {
    const { id, chain, signal, isResumed } = run;
    try {
      await book.during({ id, part: chain }, { signal, isResumed }, orders =>
        (chain === 'song' ? runSongChain : runStemsChain)({ ...run, orders }),
      );
    } catch (error) {
      // A cancelled or stopped chain is no failure, so nothing is written.
      if (run.signal.aborted || error instanceof ChainStopped) return;
      try {
        // If the run may no longer go on with this song, its error is dropped too.
        checkpoint(run);
      } catch {
        return;
      }
      jobLog.error(run.chain === 'song' ? '生成失败' : '音轨分离失败', error);
      await writeFailure(run.chain, run.id, error);
    }
  }

  /**
   * Runs a chain while this window holds the song. `prepare` is given the song when no other window works on it; the
   * returned promise ends with it.
   */
  function startChain(
    id: string,
    chain: ChainKind,
    prepare: () => Promise<void>,
    isResumed = false,
  ): Promise<void> {
    // The press before may still wait for a download.
    if (running.has(id)) return Promise.reject(new Error(chain === 'stems' ? '正在分离中' : '正在生成中'));
    // Set before anything is awaited, so a second press is refused even while the first waits for
    // the lock.
    const controller = new AbortController();
    running.set(id, controller);
    // Settles as soon as `prepare` has, not when the chain ends. For the chain's end there is
    // `settled`.
    return new Promise((resolve, reject) => {
      const end = withLock(`music:${id}`, async () => {
        // Cancelled while waiting for the lock. `prepare` must not run now, or it would store the
        // removed song again.
        if (controller.signal.aborted) return resolve();
        try {
          await prepare();
          resolve();
        } catch (error) {
          return reject(error);
        }
        const { signal } = controller;
        // Fresh for each run, so nothing noted here carries over to the next.
        const own = { publicUrls: new Map(), unstored: new Set<string>() };
        await runChain({ ...collaborators, ...own, id, chain, signal, isResumed });
      })
        .catch(reject)
        .finally(() => {
          if (running.get(id) === controller) running.delete(id);
          if (ends.get(id) === end) ends.delete(id);
        });
      ends.set(id, end);
    });
  }

  /** Nothing is ordered for a song that the disk doesn't hold: after a crash it would be lost, or paid for twice. */
  async function putFirst(record: MusicWork) {
    // If the put fails, the earlier record is restored, or a new one removed. The caller gets the
    // first error, even if that clean-up fails as well.
    const before = store.get(record.id);
    try {
      await store.put(record);
    } catch (error) {
      await (before ? store.put(before) : store.remove(record.id)).catch(() => {});
      throw error;
    }
  }

  type SongFacts = Omit<MusicWork, 'id' | 'status' | 'createdAt' | 'cover' | 'phase' | 'job'>;

  async function startSong(facts: SongFacts, names: MusicStepName[], textModelId: string | null) {
    // One moment serves for the id, the creation time and the start of the job.
    const startedAt = now();
    const id = newTimedId('song_', startedAt);
    const steps = names.map((name): MusicJobStep => ({ name }));
    const record: MusicWork = {
      ...facts,
      id,
      status: 'generating',
      createdAt: startedAt,
      cover: randomCover(rand),
      phase: stepLabel(names[0] ?? 'generate'),
      job: { steps, current: 0, startedAt, textModelId },
    };
    await startChain(id, 'song', () => putFirst(record));
    return id;
  }

  const settled = (id: string) => ends.get(id) ?? Promise.resolve();

  // Any song that isn't generating is taken to have an unfinished split, so callers must sort out
  // the others first, as `resumeAll` does.
  function resume(song: MusicWork) {
    const chain: ChainKind = song.status === 'generating' ? 'song' : 'stems';
    const { id } = song;
    // Another window may have gone on with the song until now.
    const resumed = startChain(id, chain, () => store.refresh(id), true);
    resumed.catch(error => jobLog.warn('任务续跑失败', error));
  }

  function queueBackfill(id: string) {
    // A song already waiting isn't queued twice, however often `resumeAll` is called.
    if (waitingForCopy.has(id)) return;
    waitingForCopy.add(id);
    // Takes the same lock as the chains, so a download and a chain never write the same song at
    // once.
    const work = () => withLock(`music:${id}`, () => backfillSong(collaborators, id));
    const end = enqueue('backfill', work).finally(() => {
      waitingForCopy.delete(id);
      // A chain started meanwhile may have put its own end here, and that one must stay.
      if (ends.get(id) === end) ends.delete(id);
    });
    ends.set(id, end);
  }

  return {
    /** Answers the new song's id as soon as its record is stored. */
    async startCreate(input: CreateSongInput): Promise<string> {
      await store.hydrate();
      const { model, title, instrumental, prompt, style, lyrics, textModelId } = input;
      const voiceRef = input.voiceRef ?? undefined;
      const facts: SongFacts = {
        kind: 'create',
        title: title.trim(),
        instrumental,
        engine: model,
        prompt,
        style,
        lyrics,
        ...(voiceRef && { voiceRef }),
      };
      return startSong(facts, planCreate(input), textModelId);
    },

    async startRemix(input: RemixSongInput): Promise<string> {
      await store.hydrate();
      const { source, prompt, style, textModelId } = input;
      if (source.status !== 'done' || !source.audio) throw new Error('参考音乐尚未完成');
      const { options, engine, lyrics, steps } = planRemix(input);
      // Checked before any record is stored, so a refused reference leaves no failed song behind.
      const problem = referenceProblem(engine, source);
      if (problem) throw new Error(problem);
      const sourceSnapshot = snapshotOf(source);
      const facts: SongFacts = {
        kind: 'remix',
        title: input.title.trim() || remixTitle(source),
        instrumental: source.instrumental,
        engine,
        prompt,
        style,
        lyrics,
        remix: {
          ...options,
          sourceId: source.id,
          sourceTitle: source.title,
          ...(sourceSnapshot && { sourceSnapshot }),
        },
      };
      return startSong(facts, steps, textModelId);
    },

    /** Splits a finished song into its tracks. */
    async startStems(id: string, mode: string): Promise<void> {
      await store.hydrate();
      const isSplit = ({ stems }: Partial<MusicWork> = {}) => stems?.status === 'done' && stems.mode === mode;
      // Taken before the lock, to tell what the user saw from what another window did meanwhile.
      const before = store.get(id);
      if (before?.stems?.status === 'generating') throw new Error('正在分离中');
      await startChain(id, 'stems', async () => {
        // Another window may have stored the song's files until now.
        await store.refresh(id);
        const song = store.get(id);
        if (song?.status !== 'done' || !song.audio) throw new Error('作品尚未完成');
        // If mode 5 was not done at the press but is after the refresh, another window made it. If
        // it was done already, the user wants it split again, and that goes ahead.
        if (isSplit(song) && !isSplit(before)) throw new Error('已在另一个窗口分离好');
        const { stems: old } = song;
        // A task that was ordered and not refused is paid for: it is asked for again.
        const [ordered] = old?.status === 'failed' && old.mode === mode ? (old.job?.steps ?? []) : [];
        const step: MusicJobStep = ordered?.taskId ? waitAgain(ordered, now()) : { name: 'stems' };
        // After a finished split in mode 12, a split in mode 5 notes 12 here. If that one fails
        // and is started again, the 12 is carried on, so the kept tracks still have their right
        // mode.
        const prevMode = old?.status === 'done' ? old.mode : old?.prevMode;
        const stems: MusicStems = {
          mode,
          status: 'generating',
          job: { steps: [step], current: 0, startedAt: now() },
          tracks: [],
          ...(old && prevMode && { tracks: old.tracks, midi: old.midi, archive: old.archive, prevMode }),
        };
        // Throwing above or failing here ends the start before the chain runs, so nothing is
        // ordered.
        await putFirst({ ...song, stems });
      });
    },

    async retry(id: string, textModelId: string | null): Promise<void> {
      await store.hydrate();
      // The failure is stored shortly before the chain has fully ended. Without this wait, a quick
      // press would be refused as still running.
      await settled(id);
      await startChain(id, 'song', async () => {
        // Another window may have made the song until now.
        await store.refresh(id);
        const song = store.get(id);
        if (song?.status !== 'failed') throw new Error('只有失败的作品可以重试');
        const steps = planRetry(song, store.get, now());
        // What the failed run left behind is taken out, so the new run starts without its reason,
        // sound or measurements.
        const { failReason, failRaw, tempoFailed, audio, durationSec, bpm, ...kept } = song;
        await putFirst({
          ...kept,
          status: 'generating',
          phase: stepLabel(steps[0]?.name ?? 'generate'),
          job: { steps, current: 0, startedAt: now(), textModelId },
        });
      });
    },

    /** Ends the song's chain and removes it from the library. Its orders are paid for all the same. */
    async cancel(id: string): Promise<void> {
      await store.hydrate();
      // First: a song that can't be removed is still being made.
      await store.remove(id);
      // Reaches a chain that runs as well as one that still waits for its lock.
      running.get(id)?.abort();
      // Orders are given up only after the chain has ended, so it can't be using them any more.
      // The caller doesn't wait for this.
      void settled(id)
        .then(() => book.giveUp(place => place.projectId === undefined && place.id === id))
        .catch(error => jobLog.warn('订单未能清除', error));
    },

    /** Goes on with all songs that an earlier page has left unfinished. */
    async resumeAll(): Promise<void> {
      await store.hydrate();
      for (const song of store.list()) {
        const { id, status, job, stems } = song;
        // This page is already at work on it.
        if (running.has(id)) continue;
        // Without a job there are no steps to go on with, so the song is marked as failed and the
        // user can retry it.
        if (status === 'generating' && !job) {
          await store.patch(id, { status: 'failed', failReason: interruptedText, phase: undefined });
        } else if (stems?.status === 'generating' && !stems.job) {
          await store.patch(id, { stems: { ...stems, status: 'failed', failReason: interruptedText } });
        } else if (status === 'generating' || (status === 'done' && stems?.status === 'generating')) {
          resume(song);
        } else if (hasRemoteMedia(song)) queueBackfill(id);
      }
    },

    isRunning: (id: string) => running.has(id),
    /** Answers when the song's chain has ended. */
    settled,
  };
}
