import { untilAborted } from '@/common/async';
import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import { isOfOtherAccount, storeTask } from '@/models/tasks/storedTask';
import { mayBeCharged } from '@/models/transport/failure';
import { checkLongVoiceLength } from '../../model/predicates';
import type { KouboSegment, KouboSegmentLedger, KouboStage, LipSyncSession } from '../../records';
import type { KouboOutcome } from '../outcome';
import { isTaskGone, type KouboRun, keepProduct, type StageTask } from '../runner';
import { cutVoice } from '../voiceSound';
import { during, prepareLoopedSession, withAddress } from './lipSync';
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
  const count = Math.ceil(totalSec / longestPart);
  const at = (index: number) =>
    index === count ? totalSec : Math.round((1000 * totalSec * index) / count) / 1000;
  return Array.from({ length: count }, (_, index) => {
    const [start, end] = [at(index), at(index + 1)];
    return { index, start, end, durationSec: Math.round((end - start) * 1e6) / 1e6 };
  });
}

export interface LongVoice {
  audioUrl: string;
  totalSec: number;
  sourceVideo: string;
  sourceSec: number;
}

/**
 * The ledger of this voice and this film, with what was made or ordered before. A new one for any other, and for whoever
 * wants another take of a finished film.
 */
function ledgerFor(
  { status, segments: earlier }: KouboStage<'avatar'>,
  { audioUrl, totalSec, sourceVideo }: LongVoice,
  startedAt: number,
): KouboSegmentLedger {
  const isSame =
    status !== 'done' &&
    earlier?.audioUrl === audioUrl &&
    earlier.totalSec === totalSec &&
    earlier.sourceVideo === sourceVideo;
  const segments = isSame
    ? earlier.segments.map(
        (segment): KouboSegment =>
          segment.status === 'done' && segment.videoUrl
            ? segment
            : { ...segment, status: 'pending', error: undefined, videoUrl: undefined },
      )
    : planVoiceSegments(totalSec).map((plan): KouboSegment => ({ ...plan, status: 'pending' }));
  return { audioUrl, totalSec, sourceVideo, segments, startedAt };
}

/**
 * All parts speak with the face of one repeated film: that of an earlier run, or else it is made when the first part needs
 * it. It is made anew when it has expired.
 */
function createSessionPool(prepare: () => Promise<LipSyncSession>, known: LipSyncSession | undefined) {
  interface Entry {
    session: Promise<LipSyncSession>;
    hasServed: boolean;
  }
  let current: Entry | undefined = known && { session: Promise.resolve(known), hasServed: true };
  const open = (): Entry => ({ session: prepare(), hasServed: false });
  return {
    acquire(): Entry {
      current ??= open();
      return current;
    },
    renew(expired: Entry): Entry {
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
  { startedAt }: Pick<StageTask, 'startedAt'>,
  services: PresenterServices,
  voice: LongVoice,
): Promise<string> {
  if (!services.canEditFilms()) {
    throw new Error(
      '当前环境不支持把长文案切段出片（仅桌面端支持）。请把文案改短到 58 秒以内，或改用「图片生成」路线。',
    );
  }
  const ledger = ledgerFor(state.stages.avatar, voice, startedAt);
  const hasAll = ledger.segments.every(({ status, taskId }) => status === 'done' || taskId);
  if (!(voice.sourceSec > 0) && !hasAll) {
    throw new Error('量不出这段出镜视频的时长，无法把它铺到每一段配音的长度。请重新选择素材。');
  }
  const segments = [...ledger.segments];
  await land({ stage: 'avatar', write: { segments: ledger } });

  const write = (index: number, changes: SegmentWrite) =>
    land({ stage: 'avatar', segment: { index, ...changes } });
  let parts: Promise<Blob[]> | undefined;
  async function partOf(index: number): Promise<Blob> {
    parts ??= services.read(voice.audioUrl, 'audio/wav').then(sound => cutVoice(sound, segments));
    const part = (await parts)[index];
    if (!part) throw new Error('切配音时少了一段。请重新配音后再试。');
    return part;
  }
  const targetSec = Math.max(...segments.map(({ durationSec }) => durationSec));
  const pool = createSessionPool(
    () => prepareLoopedSession({ ...voice, targetSec }, services, signal),
    segments.findLast(segment => segment.session && !isOfOtherAccount(segment))?.session,
  );
  const failures: { index?: number; error: unknown }[] = [];
  const stopped = new AbortController();
  const stop = AbortSignal.any([signal, stopped.signal]);

  /** Answers the film's address. What was ordered is remembered before anybody waits for it. */
  async function order({ index, durationSec }: KouboSegment): Promise<string> {
    const part = await partOf(index);
    let isOrdered = false;
    const render = async (entry: ReturnType<typeof pool.acquire>) => {
      const session = await untilAborted(stop, entry.session);
      const step = '对口型提交失败: ';
      const hosted = await untilAborted(
        stop,
        withAddress(part, address => during(step, services.host(address, 'audio'))),
      );
      const taskId = await during(step, services.orderLipSync(session, hosted, durationSec));
      isOrdered = true;
      await write(index, { ...withoutStart(taskId), session });
      const film = await untilAborted(signal, services.awaitFilm(taskId));
      entry.hasServed = true;
      return film;
    };
    const entry = pool.acquire();
    try {
      return await render(entry);
    } catch (error) {
      const isExpired = entry.hasServed && /session_id/i.test(errorMessage(error));
      // What may still be made isn't ordered again.
      const isRefused = isOrdered ? isTaskGone(error) : !mayBeCharged(error);
      if (!isExpired || !isRefused || signal.aborted) throw error;
      return render(pool.renew(entry));
    }
  }

  async function make(segment: KouboSegment): Promise<void> {
    const { index } = segment;
    const taskId = isOfOtherAccount(segment) ? undefined : segment.taskId;
    const place = `[数字人/切段] 第 ${index + 1}/${segments.length} 段`;
    await write(index, { status: 'running', error: null, videoUrl: null });
    log.info(`${place}开始`);
    try {
      const film = taskId ? await untilAborted(signal, services.awaitFilm(taskId)) : await order(segment);
      const kept = await untilAborted(signal, keepProduct(services.keep(film, 'video')));
      const videoUrl = await untilAborted(signal, services.cutFilm(kept, segment));
      segments[index] = { ...segment, status: 'done', videoUrl };
      await write(index, { status: 'done', videoUrl, taskId: null });
      log.info(`${place}完成`);
    } catch (error) {
      if (stop.aborted && !isTaskGone(error) && !mayBeCharged(error)) {
        await write(index, { status: 'pending' });
        return;
      }
      const text = errorMessage(error);
      segments[index] = { ...segment, status: 'error', error: text };
      await write(index, { status: 'error', error: text, ...(isTaskGone(error) && { taskId: null }) });
      log.warn(`${place}失败：${text}`);
      failures.push({ index, error });
      stopped.abort();
    }
  }

  const waiting = segments.filter(({ status }) => status !== 'done');
  async function work(): Promise<void> {
    for (let next = waiting.shift(); next && !stop.aborted; next = waiting.shift()) await make(next);
  }
  const atOnce = state.lipsyncMode === 'serial' ? 1 : Math.max(1, Math.floor(services.segmentsAtOnce()) || 1);
  await Promise.all(Array.from({ length: Math.min(atOnce, waiting.length) }, work));
  signal.throwIfAborted();
  if (failures.length > 0) throw summary(segments);

  const films = segments.map(({ videoUrl = '', end }) => ({ videoUrl, until: end }));
  return services.joinFilms(films, voice.audioUrl);
}

const withoutStart = (taskId: string): SegmentWrite => {
  const { startedAt: _startedAt, ...task } = storeTask(taskId);
  return task;
};

/** Says which parts have failed and why, and that the others are kept. */
function summary(segments: readonly KouboSegment[]): Error {
  const failed = segments.filter(({ status }) => status === 'error');
  const done = segments.filter(({ status }) => status === 'done').length;
  const numbers = failed.map(({ index }) => index + 1).join('、');
  const details =
    failed.length > 1
      ? failed.map(({ index, error }) => `第 ${index + 1} 段：${error}`).join('；')
      : failed[0]?.error;
  const kept = done > 0 ? ` 已完成的 ${done} 段会保留，重新生成时只补没跑完的。` : '';
  return new Error(`第 ${numbers} 段（共 ${segments.length} 段）失败：${details}${kept}`);
}
