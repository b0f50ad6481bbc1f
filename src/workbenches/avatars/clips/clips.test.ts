/*
 * Checks how avatar clips are made, from a portrait or a film to the finished video, along with
 * the preparation of source films and the reports on failures. Paid services, media tools and
 * polling are replaced by mocks whose answers reveal which path was taken, such as a suffix on a
 * fitted image or a file name for a looped film. Each clip runs under an order device of its own,
 * so no order carries over from one run to the next. Several tests count calls to prove that a
 * refusal comes before anything is spent.
 */
import { orderDevice } from '@tests/builders/orderBook';
import { expect, test, vi } from 'vitest';
import { humanizeErrorText } from '@/models/errors/errorText';
import { markOutcomeText, mayBeCharged } from '@/models/transport/failure';
import { buildKouboStageReport, type KouboReportSource } from '../../koubo/reports/stageReport';
import { avatarDriverOf, avatarDrivers } from '../drivers';
import type { PendingClip, SampleClipInput } from '../records';
import { interruptedMessage } from '../store/pendingClips';
import { cropForInfiniteTalk } from './portraitFit';
import { buildClipFailureReport, describeClipBilling } from './reports/clipReport';
import { clipOrder, generateSampleClip, type SampleClipDeps, type SampleClipRun } from './sampleClip';
import { prepareAvatarVideoSource, type VideoSourceDeps } from './videoSource';

const face = 'https://media.test/face.png';
const photo: SampleClipInput = { originKind: 'image', originUrl: face, voiceId: 'v', script: ' 大家好 ' };
/**
 * Its 10 seconds equal the voice length that createDeps measures, so a test makes the film too
 * long or too short by changing originSec alone.
 */
const film: SampleClipInput = {
  ...photo,
  originKind: 'video',
  originUrl: 'https://media.test/film.mp4',
  originSec: 10,
};

const localFilm = (path: string) => ({ path, discard: vi.fn(async () => {}) });
const oneFace = [{ faceId: '0', faceImageUrl: face }];

/**
 * The mocks come back as asked, and deps lays a test's replacements over them. A replaced service
 * therefore never reaches its mock in asked, which then counts no calls.
 */
function createDeps(more: Partial<SampleClipDeps> = {}) {
  const files = [localFilm('/copy.mp4'), localFilm('/looped.mp4')] as const;
  const asked = {
    startTts: vi.fn(async () => 'https://media.test/voice.mp3'),
    measureAudioDuration: async () => 10,
    submitInfiniteTalk: vi.fn(async () => 'infinitetalk:1'),
    submitDriven: vi.fn(async () => 'avatar-kling:2'),
    // The suffix shows that an image went through fitting before it was submitted.
    fitInfiniteTalkImage: async (url: string) => `${url}?fit`,
    identifyFace: vi.fn(async () => ({ sessionId: 's', faces: oneFace })),
    createLipSync: vi.fn(async () => 'avatar-lipsync:3'),
    hostMedia: vi.fn(async (source: string | Uint8Array) =>
      typeof source === 'string' ? `https://media.test${source}` : 'https://media.test/trimmed.mp4',
    ),
    // Hosting puts the media host before a path, so the looped file becomes a URL ending in
    // /looped.mp4, while trimmed bytes get the name trimmed.mp4. The URL thus tells how the film
    // was treated.
    saveRemote: async () => files[0],
    loopVideo: vi.fn(async () => files[1]),
    trimSegment: vi.fn(async () => new Uint8Array([1])),
  };
  const deps: SampleClipDeps = { ...asked, ...more };
  return { deps, asked, files };
}

/**
 * The task id is part of the polled URL, so a result can be traced back to the service that took
 * the order.
 */
const upstream = () => ({
  pollTask: vi.fn(async (id: string) => `https://upstream.test/${id}.mp4`),
  keepClip: vi.fn(async (): Promise<string | undefined> => 'https://media.test/kept.mp4'),
  measureVideoDuration: async () => 10,
});

/** Each clip on a device of its own. */
const makeClip = (
  input: SampleClipInput,
  deps: SampleClipDeps,
  more: Omit<SampleClipRun, 'run'> = {},
  services = upstream(),
) =>
  orderDevice()
    .openPage()
    .book.during({ id: 'clip_1' }, { signal: new AbortController().signal }, run =>
      generateSampleClip(input, deps, clipOrder(services), { run, ...more }),
    );

test('a portrait speaks with its driver, and an unknown one gives way to the default', async () => {
  const { deps, asked } = createDeps();
  const services = upstream();
  // The check sits inside the callback to prove the order: the task id is handed over before
  // polling begins, so a caller can record it while the result is still pending.
  const onTask = vi.fn(async () => expect(services.pollTask).not.toHaveBeenCalled());
  const made = await makeClip({ ...photo, driver: 'gone' }, deps, { onTask }, services);
  expect(made).toEqual({ videoUrl: 'https://media.test/kept.mp4', videoSec: 10, audioSec: 10 });
  expect(deps.submitInfiniteTalk).toHaveBeenCalledWith(
    expect.anything(),
    expect.objectContaining({ imageUrl: `${face}?fit` }),
  );
  expect(onTask).toHaveBeenCalledWith({ taskId: 'infinitetalk:1', audioSec: 10 });

  // The unsupported resolution is dropped rather than refused, and the motion loses its outer
  // spaces. This run gets fresh services, so it leaves the shared poll mock untouched.
  await makeClip({ ...photo, driver: 'seedance', motion: ' 点头 ', resolution: '8k' }, deps);
  expect(deps.submitDriven).toHaveBeenCalledWith(
    expect.anything(),
    expect.objectContaining({ driver: avatarDriverOf('seedance'), motion: '点头', resolution: undefined }),
  );
  // An asset address isn't a hosted URL. The clip then plays from the upstream address, is marked
  // as unhosted and carries the kept file as its own copy.
  services.keepClip.mockResolvedValue('asset://film.mp4');
  expect(await makeClip(photo, deps, {}, services)).toMatchObject({
    videoUrl: 'https://upstream.test/infinitetalk:1.mp4',
    isUnhosted: true,
    ownCopy: 'asset://film.mp4',
  });
  // Rejects a single poll, so the resumed task further down can still succeed.
  services.pollTask.mockRejectedValueOnce(new Error('内容违规'));
  const failed = makeClip({ ...photo, driver: 'kling' }, deps, {}, services);
  await expect(failed).rejects.toThrow('「可灵数字人」生成底片失败：内容违规');
  asked.startTts.mockClear();
  // A run that is given a task resumes it: no new speech is made, and polling goes straight to the
  // given id. The speech mock was cleared first because the earlier runs had used it.
  await makeClip(photo, deps, { task: { taskId: 'infinitetalk:9', audioSec: 3 } }, services);
  expect(deps.startTts).not.toHaveBeenCalled();
  expect(services.pollTask).toHaveBeenLastCalledWith('infinitetalk:9', expect.anything());
});

// The voice lasts 10 seconds. A film 0.5 seconds longer passes unchanged, one 0.6 seconds longer
// is trimmed, and one 0.6 seconds shorter is repeated.
test.each([
  [10.5, 'as it is', 'https://media.test/film.mp4'],
  [10.6, 'trimmed', 'https://media.test/trimmed.mp4'],
  [9.4, 'repeated', 'https://media.test/looped.mp4'],
])('a film of %f seconds is used %s, and leaves no file', async (originSec, _, used) => {
  const { deps, asked, files } = createDeps();
  await makeClip({ ...film, originSec }, deps);
  expect(asked.identifyFace).toHaveBeenCalledWith(used);
  // Looping leaves two local files, the saved copy and the looped film, and both must be discarded
  // exactly once. The other cases expect no discards.
  const isLooped = asked.loopVideo.mock.calls.length > 0;
  for (const { discard } of files) expect(discard).toHaveBeenCalledTimes(isLooped ? 1 : 0);
});

const faces = async () => ({ sessionId: 's', faces: [...oneFace, ...oneFace] });

// The flag paysVoice marks refusals that come after the speech was made, as when a 20-second voice
// meets a limit of 15. Without it, the input or the services already rule the clip out, and speech
// must not be ordered either.
test.each<[string, SampleClipInput, Partial<SampleClipDeps>, RegExp, paysVoice?: boolean]>([
  ['no words', { ...photo, script: ' ' }, {}, /还没有试读台词/],
  ['a local file', { ...photo, originUrl: '/face.png' }, {}, /公网地址/],
  ['no length', { ...film, originSec: undefined }, {}, /量不出这段视频的时长/],
  ['no lip-sync', film, { identifyFace: undefined }, /不支持对口型/],
  ['no such driver here', { ...photo, driver: 'kling' }, { submitDriven: undefined }, /改用 InfiniteTalk/],
  ['two faces', film, { identifyFace: faces }, /认出了 2 张脸/, true],
  ['a short voice', film, { measureAudioDuration: async () => 1.2 }, /只有 1\.2 秒，短于上游下限 2 秒/, true],
  ['a browser', { ...film, originSec: 30 }, { hostMedia: undefined }, /仅桌面端支持/, true],
  [
    'a long voice',
    { ...photo, driver: 'seedance' },
    { measureAudioDuration: async () => 20 },
    /时长 20\.0 秒，超过「Seedance 数字人」的上限 15 秒/,
    true,
  ],
])('%s: the user reads why, and pays for nothing in vain', async (_, input, more, message, paysVoice) => {
  const { deps, asked } = createDeps(more);
  await expect(makeClip(input, deps)).rejects.toThrow(message);
  expect(deps.startTts).toHaveBeenCalledTimes(paysVoice ? 1 : 0);
  // Read from asked, because a case may have removed the service from deps. Whatever was spent on
  // the voice, no video order may follow.
  for (const submit of [asked.createLipSync, asked.submitInfiniteTalk, asked.submitDriven])
    expect(submit).not.toHaveBeenCalled();
});

test('words around an unknown outcome leave it unknown', async () => {
  const { deps } = createDeps({
    // The mark travels inside the error's text, so it has to survive the prefix that the clip's
    // maker puts before the message.
    submitInfiniteTalk: () => Promise.reject(new Error(markOutcomeText('网络中断'))),
  });
  const failure = await makeClip(photo, deps).catch((error: Error) => error);
  expect(mayBeCharged(failure)).toBe(true);
  expect(humanizeErrorText(failure)).toMatch(/^生成底片失败：网络中断，不确定是否已扣费/);
});

// The box is centred: a height of 840 is 8 over 832, so 4 go from the top and 4 from the bottom,
// and a width of 500 loses 10 on either side. An exact fit, a square, a 3:4 picture and an unknown
// size get no crop.
test.each([
  [480, 840, { x: 0, y: 4, width: 480, height: 832 }],
  [500, 832, { x: 10, y: 0, width: 480, height: 832 }],
  [480, 832, undefined],
  [512, 512, undefined],
  [600, 800, undefined],
  [0, 0, undefined],
])('a portrait of %i × %i for InfiniteTalk', (width, height, box) => {
  expect(cropForInfiniteTalk(width, height)).toEqual(box);
});

test("a presenter's film is taken in with its cover, or the user reads why not", async () => {
  // Keeps the file's name in the URL, so the film and its cover can be told apart.
  const upload = vi.fn(async (file: File) => `https://media.test/${file.name}`);
  const frame = { durationSec: 4, width: 720, height: 1280, frameData: `data:;base64,${btoa('x')}` };
  const deps = (more: Partial<typeof frame> = {}): VideoSourceDeps => ({
    createObjectUrl: () => 'blob:film',
    revokeObjectUrl: () => {},
    grabFrame: async () => ({ ...frame, ...more }),
    upload,
  });
  const file = new File(['film'], 'me.mp4', { type: 'video/mp4' });
  expect(await prepareAvatarVideoSource(file, deps())).toMatchObject({
    ok: true,
    videoUrl: 'https://media.test/me.mp4',
    coverUrl: 'https://media.test/avatar-cover.png',
    videoSec: 4,
    warn: expect.stringContaining('4.0 秒'),
  });
  // The accepted film has used the mock, and the last check needs a count from the refusals alone.
  upload.mockClear();
  // A film too long, a frame that can't be grabbed, and a cover that can't be decoded. The last
  // one matters for the order of steps: the cover is decoded before the film is uploaded.
  const refused = [
    deps({ durationSec: 90 }),
    { ...deps(), grabFrame: () => Promise.reject(new Error('')) },
    deps({ frameData: 'nonsense' }),
  ];
  const answers = await Promise.all(refused.map(each => prepareAvatarVideoSource(file, each)));
  expect(answers).toMatchObject([
    { error: expect.stringContaining('2~60 秒') },
    { error: '读不出这段视频的画面' },
    { error: '封面数据不可用，请重新选择视频' },
  ]);
  expect(upload).not.toHaveBeenCalled();
});

const request = { name: '阿水', voiceId: 'v', coverUrl: face, input: { ...photo, driver: 'kling' } };
const task: PendingClip['task'] = { taskId: 'x:1', startedAt: 1, audioSec: 3 };

test('a report keeps its secrets, and the billing note tells what a retry costs', () => {
  const error = '上游 10.0.0.1 拒绝：Bearer abcdef123456';
  // The flag keepRaw decides whether the server's address stays in the report. The bearer token is
  // removed in both versions.
  const [shown, sent] = [false, true].map(keepRaw =>
    buildClipFailureReport({ job: { error, request }, keepRaw, userId: 7 }),
  );
  expect(shown).toMatch(
    /【原始错误】[^【]*\n\n【功能】\n图片生数字人\n\n【模型】\n可灵数字人\n\n【数字人】\n阿水/,
  );
  expect(shown).not.toContain('10.0.0.1');
  expect(sent).toContain('10.0.0.1');
  for (const text of [shown, sent]) expect(text).not.toContain('abcdef123456');

  const clip = { videoUrl: face, audioSec: 1 };
  // The first case has both a clip and an interruption error, and the finished clip decides: a
  // retry is free. With neither a clip nor a task, an interruption or a marked error may have been
  // charged, while a plain error promises a refund.
  const notes = [
    { clip, error: interruptedMessage },
    { task },
    { error: interruptedMessage },
    { error: markOutcomeText('x') },
    { error: 'x' },
  ].map(describeClipBilling);
  const told = [/不再计费/, /取回它的结果，不再计费/, /软件关闭时.*可能已计费/, /可能已计费/, /自动退款/];
  for (const [index, note] of notes.entries()) expect(note).toMatch(told[index] as RegExp);
});

test("a stage's report names what a technician needs", () => {
  const stage = { updatedAt: 0 };
  const koubo: KouboReportSource = {
    materials: { sourceVideo: film.originUrl },
    params: { avatar: { lipsync: { sessionId: 'abcd12345678' } } },
    stages: {
      script: stage,
      voice: { ...stage, output: { durationSec: 0.8 } },
      subtitle: stage,
      final: stage,
      avatar: { ...stage, lastTaskId: 't:1' },
      cover: stage,
    },
  };
  const report = (name: keyof typeof koubo.stages, maskedRaw?: string) =>
    buildKouboStageReport({ koubo, stage: name, friendly: '出错了', maskedRaw });
  // The raw text equals the friendly one once trimmed, so it gets no section of its own. The
  // session id is cut to its last eight characters, and the audio window spans 2000 ms although
  // the voice lasts 0.8 seconds.
  expect(report('avatar', '出错了 ')).toBe(
    '【阶段】\n数字人\n\n【提示信息】\n出错了\n\n【任务号】\nt:1\n\n【关键参数】\n线路：视频生成\n人像图：无\n' +
      '音频时长：0.8s\n人脸会话：…12345678\n音频窗口：0–2000ms（插入点 0）',
  );
  // A differing raw text is shown, and a stage without a task id leaves that section out.
  expect(report('cover', 'raw')).toBe('【阶段】\n封面\n\n【提示信息】\n出错了\n\n【原始错误】\nraw');
});

test('every driver can be found again', () => {
  // Comparing by identity also catches two drivers with the same id, since one of them would be
  // answered for both.
  for (const driver of avatarDrivers) expect(avatarDriverOf(driver.id)).toBe(driver);
});
