/*
 * Runs the avatar stage against made-up services and checks what gets ordered, which film lands in
 * the node's state and which error the user sees. `spoken` builds a state with a finished voice,
 * `production` wraps it in a node, and `node.run` starts the stage on it, with `true` as second
 * argument for a run that goes on. `services` supplies fakes whose addresses show the path taken,
 * since each step changes a recognisable bit of the text. The counter `charged` is shared by the
 * whole module and isn't reset between tests.
 */
import { production } from '@tests/builders/kouboProduction';
import { expect, test, vi } from 'vitest';
import type { OrderPayment } from '@/orders/records';
import { changedKoubo, createKouboState, withStage } from '../../model/state';
import type { KouboSegment, KouboState } from '../../records';
import { stoppedText } from '../runner';
import { runKouboAvatarStage } from './avatarStage';
import type { PresenterServices } from './services';

/**
 * The length is part of the address, so voices of different lengths count as different voices.
 */
const voice = (seconds: number) => ({
  audioUrl: `asset://${seconds}.wav`,
  origin: 'tts',
  durationSec: seconds,
});

/** A voice that a portrait is to speak. */
function spoken(seconds = 10, more: Partial<KouboState> = {}): KouboState {
  const state = {
    ...createKouboState(),
    materials: { overlays: [], portraitImage: 'asset://me.png' },
    ...more,
  };
  // Set after `more` is spread in, so the voice is finished whatever else a test changes.
  const stages = withStage(state.stages, 'voice', { status: 'done', output: voice(seconds) as never });
  return changedKoubo(state, { stages });
}

/**
 * Grows only in the default `orderPortrait`. The first test expects 0, so a test placed before it
 * must not order a portrait through that default.
 */
let charged = 0;
const services = (more: Partial<PresenterServices> = {}) =>
  ({
    host: vi.fn(async (address: string) => address.replace('asset:', 'https:')),
    orderPortrait: vi.fn(async ({ order }: OrderPayment) => {
      // Counted only once `leaves` has resolved: an order that is held back there costs nothing.
      await order.leaves();
      charged++;
      return 'infinitetalk:1';
    }),
    orderLipSync: vi.fn(async () => 'koubo-lipsync:1'),
    awaitFilm: vi.fn(async (taskId: string) => `https://cdn/${taskId}.mp4`),
    keep: vi.fn(async (address: string) => address.replace('https:', 'asset:')),
    // Serves both as the length of a finished film and as that of a ledger's source film, which
    // must be above 0 if pieces are still to be ordered.
    measure: async () => 20,
    canEditFilms: () => true,
    segmentsAtOnce: () => 3,
    // The mark shows in the joined list that each piece was cut before joining.
    cutFilm: async (film: string) => `${film}#cut`,
    discard: vi.fn(async () => {}),
    joinFilms: vi.fn(async () => 'asset://joined.mp4'),
    ...more,
  }) as unknown as PresenterServices;

/** Ends by hand. */
function held<Value>() {
  // The executor of a promise runs at once, so `end` is the real `resolve` by the time it is
  // returned.
  let end: (value: Value) => void = () => {};
  const promise = new Promise<Value>(resolve => {
    end = resolve;
  });
  return { promise, end };
}

test('a stop while the voice is on its way orders nothing; what is ordered at that moment is remembered', async () => {
  // Portrait and voice are hosted side by side, and both calls wait for this one promise.
  const hosting = held<string>();
  const node = production(spoken());
  const early = new AbortController();
  const slow = services({ host: vi.fn(() => hosting.promise) });
  const stopped = runKouboAvatarStage(node.run(early.signal), slow);
  // Aborting before `host` was called would test a stop at the start instead of one during the
  // upload.
  await vi.waitFor(() => expect(slow.host).toHaveBeenCalled(), 10_000);
  early.abort();
  hosting.end('https://voice');
  await stopped;
  expect(charged).toBe(0);
  expect(node.state.stages.avatar).toMatchObject({ status: 'error', error: stoppedText });

  const ordering = held<string>();
  const late = new AbortController();
  const paying = services({ orderPortrait: vi.fn(() => ordering.promise) });
  const paid = runKouboAvatarStage(node.run(late.signal), paying);
  await vi.waitFor(() => expect(paying.orderPortrait).toHaveBeenCalled(), 10_000);
  late.abort();
  // The stage must show the stop while the order is still unanswered; only then does the task's id
  // arrive.
  await vi.waitFor(() => expect(node.state.stages.avatar.status).toBe('error'), 10_000);
  ordering.end('infinitetalk:7');
  await paid;
  const again = services();
  await runKouboAvatarStage(node.run(), again);
  expect(again.orderPortrait).not.toHaveBeenCalled();
  expect(node.state.stages.avatar.output?.videoUrl).toBe('asset://cdn/infinitetalk:7.mp4');
});

/**
 * Pieces lie end to end: index 1 runs from 50 to 100, just as a voice of 100 seconds would be
 * planned.
 */
const piece = (index: number, more: Partial<KouboSegment>): KouboSegment => ({
  index,
  start: index * 50,
  end: index * 50 + 50,
  durationSec: 50,
  status: 'running',
  ...more,
});

test('a run that goes on follows what it has ordered, whatever was spoken or chosen since', async () => {
  const running = { status: 'running', fingerprint: 'then', startedAt: 5 } as const;
  // There is no portrait any more, and the voice has 200 seconds. Chosen afresh, this would not be
  // a portrait film, so the expected kind can only come from the remembered task.
  const film = { overlays: [], sourceVideo: 'asset://new.mp4', sourceVideoSec: 9 };
  const state = spoken(200, { materials: film });
  const portrait = production({
    ...state,
    stages: withStage(state.stages, 'avatar', { ...running, taskId: 'infinitetalk:3' }),
  });
  const first = services();
  await runKouboAvatarStage(portrait.run(undefined, true), first);
  // Another voice is there by now.
  expect(portrait.state.stages.avatar).toMatchObject({ status: 'stale', output: { kind: 'infinitetalk' } });

  // `startedAt` equals that of the stage, which marks the ledger as belonging to the run that goes
  // on.
  const ledger = {
    audioUrl: 'asset://then.wav',
    totalSec: 100,
    sourceVideo: 'asset://then.mp4',
    startedAt: 5,
    segments: [piece(0, { taskId: 'koubo-lipsync:a' }), piece(1, { taskId: 'koubo-lipsync:b' })],
  };
  const long = production({
    ...spoken(10),
    stages: withStage(spoken(10).stages, 'avatar', { ...running, segments: ledger }),
  });
  const second = services();
  await runKouboAvatarStage(long.run(undefined, true), second);
  expect(second.joinFilms).toHaveBeenCalledWith(
    [
      { videoUrl: 'asset://cdn/koubo-lipsync:a.mp4#cut', until: 50 },
      { videoUrl: 'asset://cdn/koubo-lipsync:b.mp4#cut', until: 100 },
    ],
    'asset://then.wav',
  );
  // Once for the uncut film of each of the two pieces.
  expect(second.discard).toHaveBeenCalledTimes(2);
  for (const { orderLipSync, orderPortrait } of [first, second]) {
    expect(orderLipSync).not.toHaveBeenCalled();
    expect(orderPortrait).not.toHaveBeenCalled();
  }
});

test('a run that was cut off before it had ordered shows no film of an earlier voice', async () => {
  const done = { status: 'done', videoUrl: 'asset://old.mp4' } as const;
  const ledger = {
    audioUrl: 'asset://then.wav',
    totalSec: 100,
    sourceVideo: 'asset://then.mp4',
    startedAt: 4,
    segments: [piece(0, done), piece(1, done)],
  };
  // The stage began at 5 and its ledger at 4, so the finished pieces are of an earlier run and
  // must not be joined, though nothing in them is lacking.
  const cutOff = { status: 'running', fingerprint: 'now', startedAt: 5, segments: ledger } as const;
  const node = production({ ...spoken(10), stages: withStage(spoken(10).stages, 'avatar', cutOff) });
  const asked = services();
  await runKouboAvatarStage(node.run(undefined, true), asked);
  expect(asked.joinFilms).not.toHaveBeenCalled();
  expect(node.state.stages.avatar).toMatchObject({
    status: 'error',
    error: expect.stringContaining('重新生成'),
  });
});

test('faces that the service has forgotten are looked for anew', async () => {
  const found = { sessionId: 's', faces: [{ faceId: '0', faceImageUrl: 'https://face' }], faceId: '0' };
  const film = { overlays: [], sourceVideo: 'asset://me.mp4', sourceVideoSec: 20 };
  const state = spoken(10, { materials: film });
  // `identifiedFor` has to match the source film, or the stage would refuse the face before it
  // orders anything.
  const lipsync = { ...found, identifiedFor: film.sourceVideo, identifiedAt: Date.now() };
  const node = production({ ...state, params: { ...state.params, avatar: { lipsync } } });
  // Both parts matter: the text names session_id, and the status makes it a refusal that costs
  // nothing. Otherwise the error would be passed on unchanged.
  const expired = Object.assign(new Error('session_id: is unknown or has expired'), { status: 400 });
  const orderLipSync = vi.fn(async ({ order }: OrderPayment) => {
    await order.leaves();
    throw expired;
  });
  // An empty sound is below the size limit, so it is hosted as it is and never cut.
  const read = async () => new Blob();
  await runKouboAvatarStage(node.run(), services({ read, orderLipSync }));
  expect(node.state.stages.avatar.error).toBe('人脸的识别结果已过期，请重新识别人脸后再生成');
  expect(node.state.params.avatar?.lipsync).toBeUndefined();
});
