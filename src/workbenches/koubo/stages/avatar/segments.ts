/*
 * Makes a lip-synced film for a long voice: plans pieces, orders a film for each, cuts these to
 * length and joins them under the whole voice. The ledger lands before any work starts, and each
 * piece then writes its own progress into it, so a later run can take over finished films and
 * follow ordered ones. Workers draw from one queue and share the sound, cut once, and the session
 * of one repeated film. The first failure stops further orders; what is finished stays in the
 * ledger.
 */
import { untilAborted } from '@/common/async';
import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import { isOfOtherAccount, storeTask } from '@/models/tasks/storedTask';
import { hasTaskFailed } from '@/models/tasks/taskFailedError';
import { mayBeCharged } from '@/models/transport/failure';
import { checkLongVoiceLength } from '../../model/predicates';
import type { KouboSegment, KouboSegmentLedger, KouboStage, LipSyncSession } from '../../records';
import type { KouboOutcome } from '../outcome';
import type { KouboRun, StageTask } from '../runner';
import { cutVoice } from '../voiceSound';
import { during, prepareLoopedSession, withAddress } from './lipSync';
import { filmOrder } from './orders';
import type { PresenterServices } from './services';

const log = createLog('koubo');

/** A loop grows by up to a frame at each seam, and 58 seconds are the most that is taken. */
const longestPart = 57.9;

type Plan = Pick<KouboSegment, 'index' | 'start' | 'end' | 'durationSec'>;

/** Equal parts: a short rest would be refused. */
export function planVoiceSegments(totalSec: number): Plan[] {
  if (!(totalSec > 0)) throw new Error('切段需要配音的实测时长');
  const refusal = checkLongVoiceLength(totalSec);
  if (refusal) throw new Error(refusal);
  // 130 seconds make 3 pieces, as 130 / 57.9 is about 2.25. Their borders are 0, 43.333, 86.667
  // and 130.
  const count = Math.ceil(totalSec / longestPart);
  // A border is computed the same way for the piece before and the piece after it, so there is
  // neither gap nor overlap. The last is the exact total, lest rounding cut off the end.
  const at = (index: number) =>
    index === count ? totalSec : Math.round((1000 * totalSec * index) / count) / 1000;
  return Array.from({ length: count }, (_, index) => {
    const [start, end] = [at(index), at(index + 1)];
    // Takes the floating-point dust off the difference: 86.667 - 43.333 is stored as 43.334.
    return { index, start, end, durationSec: Math.round((end - start) * 1e6) / 1e6 };
  });
}

/**
 * `sourceSec` isn't kept in the ledger and may be 0, but only if no piece has still to be ordered.
 */
export interface LongVoice {
  audioUrl: string;
  totalSec: number;
  sourceVideo: string;
  sourceSec: number;
}

/**
 * The ledger of this voice and film, with the pieces made or ordered before. A new one for any other, and for whoever
 * wants another take of a finished film.
 */
function ledgerFor(
  { status, segments: earlier }: KouboStage<'avatar'>,
  { audioUrl, totalSec, sourceVideo }: LongVoice,
  startedAt: number,
): KouboSegmentLedger {
  // All three inputs must match, since the pieces are cut from this very sound and timed by its
  // length. Without an earlier ledger the comparison fails, and new pieces are planned.
  const isSame =
    status !== 'done' &&
    earlier?.audioUrl === audioUrl &&
    earlier.totalSec === totalSec &&
    earlier.sourceVideo === sourceVideo;
  // An unfinished piece loses its status, error and film but keeps its task and session, so a paid
  // order can still be followed.
  const segments = isSame
    ? earlier.segments.map(
        (segment): KouboSegment =>
          segment.status === 'done' && segment.videoUrl
            ? segment
            : { ...segment, status: 'pending', error: undefined, videoUrl: undefined },
      )
    : planVoiceSegments(totalSec).map((plan): KouboSegment => ({ ...plan, status: 'pending' }));
  // Old pieces are taken over under the start of the present run; by that the stage knows the
  // ledger as its own when the run goes on.
  return { audioUrl, totalSec, sourceVideo, segments, startedAt };
}

/**
 * `hasServed` tells a session that has expired from one that never worked: only the former is
 * worth replacing.
 */
interface SessionEntry {
  session: Promise<LipSyncSession>;
  hasServed: boolean;
}

/**
 * All parts speak with the face of one repeated film: that of an earlier run, or one made when the first part needs
 * it. It is made anew when it has expired.
 */
function createSessionPool(
  prepare: (round: number) => Promise<LipSyncSession>,
  known: LipSyncSession | undefined,
) {
  // A known session was stored with an accepted order, so it counts as having served.
  let current: SessionEntry | undefined = known && { session: Promise.resolve(known), hasServed: true };
  let rounds = 0;
  // Each opening has its own number, which is part of the wish for the face search; a renewed
  // session is therefore a new order and not the expired one again.
  const open = (): SessionEntry => ({ session: prepare(rounds++), hasServed: false });
  return {
    acquire(): SessionEntry {
      // Set before anything is awaited, so pieces that start together share one search and pay for
      // it once.
      current ??= open();
      return current;
    },
    renew(expired: SessionEntry): SessionEntry {
      // Several pieces may run into the same expired session. The first replaces it, and the
      // others get the replacement instead of opening yet another.
      if (current === expired) current = open();
      return current ?? expired;
    },
  };
}

type SegmentWrite = Omit<NonNullable<KouboOutcome['segment']>, 'index'>;

/**
 * Lip-syncs a long voice part by part and joins the films under it. Each part is stored as soon as it has come, and is
 * never ordered twice.
 */
export async function runSegmentedLipSync(
  { state, signal, land }: KouboRun,
  task: StageTask,
  services: PresenterServices,
  voice: LongVoice,
): Promise<string> {
  if (!services.canEditFilms()) {
    throw new Error(
      '当前环境不支持把长文案切段出片（仅桌面端支持）。请把文案改短到 58 秒以内，或改用「图片生成」路线。',
    );
  }
  const ledger = ledgerFor(state.stages.avatar, voice, task.startedAt);
  // The source film is repeated only for new orders, so its length doesn't matter if each piece is
  // finished or has a task.
  const hasAll = ledger.segments.every(({ status, taskId }) => status === 'done' || taskId);
  if (!(voice.sourceSec > 0) && !hasAll) {
    throw new Error('量不出这段出镜视频的时长，无法把它铺到每一段配音的长度。请重新选择素材。');
  }
  // A copy, in which finished and failed pieces are replaced as the run goes on; the ledger that
  // lands stays as it was.
  const segments = [...ledger.segments];
  await land({ stage: 'avatar', write: { segments: ledger } });

  const write = (index: number, changes: SegmentWrite) =>
    land({ stage: 'avatar', segment: { index, ...changes } });
  let parts: Promise<Blob[]> | undefined;
  async function partOf(index: number): Promise<Blob> {
    // Read and cut once for all pieces, and only when the first is to be ordered. A run that
    // merely follows its tasks never loads the sound.
    parts ??= services.read(voice.audioUrl, 'audio/wav').then(sound => cutVoice(sound, segments));
    const part = (await parts)[index];
    if (!part) throw new Error('切配音时少了一段。请重新配音后再试。');
    return part;
  }
  // One repeated film serves all pieces, so it must be as long as the longest of them.
  const targetSec = Math.max(...segments.map(({ durationSec }) => durationSec));
  const pool = createSessionPool(
    round => prepareLoopedSession({ ...voice, targetSec }, task, services, signal, round),
    segments.findLast(segment => segment.session && !isOfOtherAccount(segment))?.session,
  );
  const failures: { index?: number; error: unknown }[] = [];
  const stopped = new AbortController();
  // `stop` fires when the user stops or a piece fails, `signal` only for the user. New orders heed
  // `stop`; a film that has already come is still cut unless the user himself has stopped.
  const stop = AbortSignal.any([signal, stopped.signal]);

  const film = filmOrder(services);

  /** Answers the film's file. It is paid for once, also when the face has to be found anew. */
  async function speak(segment: KouboSegment, expired?: SessionEntry): Promise<string> {
    const { index, start, end, durationSec } = segment;
    const step = '对口型提交失败: ';
    let entry: SessionEntry | undefined;
    try {
      // The span names the piece within the run. A task of another account isn't followed.
      const { videoUrl } = await task.orderPart(film, {
        wish: `${start}-${end}`,
        known: isOfOtherAccount(segment) ? undefined : segment.taskId,
        async send(payment) {
          const part = await partOf(index);
          // Kept outside the callback, so the error handling knows which session was used. It
          // stays undefined when an existing task was merely followed.
          entry = expired ? pool.renew(expired) : pool.acquire();
          // Only this piece gives up waiting; the shared search goes on for the others.
          const session = await untilAborted(stop, entry.session);
          const hosted = await withAddress(part, address => during(step, services.host(address, 'audio')));
          // The last chance to stop free of charge: the upload may have taken a while, and the
          // next step is the order.
          stop.throwIfAborted();
          const taskId = await during(step, services.orderLipSync(payment, session, hosted, durationSec));
          await payment.accepted(taskId);
          // The session is stored with the task, so a later run can use the same face without
          // paying for another search.
          await write(index, { ...withoutStart(taskId, task.accountId), session });
          return undefined;
        },
      });
      if (entry) entry.hasServed = true;
      return videoUrl;
    } catch (error) {
      // `expired` is set on the second try, so a session is renewed at most once for a piece and
      // this can't go on forever.
      const isExpired = !expired && entry?.hasServed && /session_id/i.test(errorMessage(error));
      // A piece that may still be made isn't ordered again.
      if (!isExpired || mayBeCharged(error) || signal.aborted) throw error;
      return speak(segment, entry);
    }
  }

  async function make(segment: KouboSegment): Promise<void> {
    const { index } = segment;
    const place = `[数字人/切段] 第 ${index + 1}/${segments.length} 段`;
    await write(index, { status: 'running', error: null, videoUrl: null });
    log.info(`${place}开始`);
    try {
      const film = await speak(segment);
      const videoUrl = await untilAborted(signal, services.cutFilm(film, segment));
      task.whenDone(() => services.discard(film));
      // Joining and the summary read this array, not the stage.
      segments[index] = { ...segment, status: 'done', videoUrl };
      await write(index, { status: 'done', videoUrl, taskId: null });
      log.info(`${place}完成`);
    } catch (error) {
      // A piece that was merely interrupted goes back to waiting and isn't reported as failed. One
      // whose task failed, or which may have been charged, is shown as an error even after a stop.
      if (stop.aborted && !hasTaskFailed(error) && !mayBeCharged(error)) {
        await write(index, { status: 'pending' });
        return;
      }
      const text = errorMessage(error);
      segments[index] = { ...segment, status: 'error', error: text };
      // The task is forgotten only if it has failed itself. After any other error, such as a lost
      // connection, its id stays and the next run follows it.
      await write(index, { status: 'error', error: text, ...(hasTaskFailed(error) && { taskId: null }) });
      log.warn(`${place}失败：${text}`);
      failures.push({ index, error });
      stopped.abort();
    }
  }

  const waiting = segments.filter(({ status }) => status !== 'done');
  async function work(): Promise<void> {
    // Taking a piece off the queue isn't interrupted by other workers, so none is made twice.
    // After a stop, the rest stays pending in the ledger.
    for (let next = waiting.shift(); next && !stop.aborted; next = waiting.shift()) await make(next);
  }
  // Anything that isn't a usable number ends as 1: 0 and NaN through `|| 1`, negative ones through
  // `Math.max`. 2.7 becomes 2.
  const atOnce = state.lipsyncMode === 'serial' ? 1 : Math.max(1, Math.floor(services.segmentsAtOnce()) || 1);
  await Promise.all(Array.from({ length: Math.min(atOnce, waiting.length) }, work));
  // Comes before the summary, so a stop by the user is reported as such even if pieces have failed
  // too.
  signal.throwIfAborted();
  if (failures.length > 0) throw summary(segments);

  // `until` is a position in the whole voice, not a length: two pieces of 50 seconds give 50 and
  // 100.
  const films = segments.map(({ videoUrl = '', end }) => ({ videoUrl, until: end }));
  return services.joinFilms(films, voice.audioUrl);
}

const withoutStart = (taskId: string, accountId: string | undefined): SegmentWrite => {
  const { startedAt: _startedAt, ...task } = storeTask(taskId, accountId);
  return task;
};

/** Says which parts have failed and why, and that the others are kept. */
function summary(segments: readonly KouboSegment[]): Error {
  const failed = segments.filter(({ status }) => status === 'error');
  const done = segments.filter(({ status }) => status === 'done').length;
  const numbers = failed.map(({ index }) => index + 1).join('、');
  // With several failures each reason gets its piece's number; a single one needs none, as the
  // sentence already names it. If pieces 2 and 3 of 4 fail, it begins with 第 2、3 段（共 4 段）.
  const details =
    failed.length > 1
      ? failed.map(({ index, error }) => `第 ${index + 1} 段：${error}`).join('；')
      : failed[0]?.error;
  const kept = done > 0 ? `，已完成的 ${done} 段会保留，重新生成时只补没跑完的` : '';
  return new Error(`第 ${numbers} 段（共 ${segments.length} 段）失败${kept}：${details}`);
}
