/*
 * Drives the lip-sync client against a practice gateway, from finding a face through creating the
 * task to polling it. Faults are planted on the gateway before a run, and the checks read the
 * answered result object, since the client reports failures there instead of rejecting.
 */
import { startGateways } from '@tests/builders/gateways';
import { expect, it } from 'vitest';
import { order } from '../../../../tests/builders/paidOrder';
import { faceChoiceOf, LipSyncClient } from './klingLipSync';

const gateways = startGateways();
const path = '/kling/v1/videos/advanced-lip-sync';
const { key: apiKey } = gateways;
const settings = {
  soundStartTime: 0,
  soundEndTime: 2000,
  soundInsertTime: 0,
  soundVolume: 1,
  originalAudioVolume: 0,
};
const face = faceChoiceOf('1', 'https://media.example/a.mp3', settings);

async function create() {
  const found = await LipSyncClient.identifyFace({ apiKey, order, video_id: 'v' });
  if (!found.success) throw new Error(found.error);
  // The trailing slash makes the run cover an endpoint that is written with one.
  const apiEndpoint = `${gateways.address}/`;
  return LipSyncClient.createLipSync({
    apiKey,
    order,
    apiEndpoint,
    session_id: found.session_id,
    face_choose: [face],
  });
}

async function createAndPoll(maxAttempts?: number) {
  const created = await create();
  // A failed creation is answered as it is, so one assertion fits failures of both stages.
  return created.success
    ? LipSyncClient.pollLipSyncResult(created.task_id, apiKey, { maxAttempts })
    : created;
}

it('refuses what is ambiguous without asking', async () => {
  const refusals = await Promise.all([
    LipSyncClient.identifyFace({ apiKey, order, video_id: 'v', video_url: 'https://media.example/v.mp4' }),
    LipSyncClient.createLipSync({
      apiKey,
      order,
      session_id: 's',
      face_choose: [{ ...face, audio_id: 'a' }],
    }),
    LipSyncClient.createLipSync({ apiKey, order, session_id: 's', face_choose: [] }),
  ]);
  expect(refusals).toMatchObject([
    { error: 'video_id 和 video_url 不能同时提供' },
    { error: 'audio_id 和 sound_file 不能同时提供' },
    { error: 'face_choose 不能为空' },
  ]);
  // No request under `/kling` means that the refusals came before any paid call.
  expect((await gateways.requests()).filter(request => request.path.startsWith('/kling'))).toEqual([]);
});

it('waits for the video through failed queries', async () => {
  // The slash after the path aims the fault at the task queries, since the creation's path ends
  // without one. Two failures use up two of the 60 default attempts.
  await gateways.fail({ path: `${path}/`, kind: 'status', status: 500, times: 2 });
  expect(await createAndPoll()).toMatchObject({ success: true, videoUrl: expect.stringMatching(/\.mp4$/) });
});

it.each([
  [{ kind: 'status', status: 400, body: { message: '余额不足' } }, 'API 错误: 余额不足'],
  [{ kind: 'nonsense', status: 502 }, '服务器错误 (502): API 返回了 HTML 页面而非 JSON'],
  [{ kind: 'status', status: 200, body: { data: {} } }, '未返回 task_id'],
  [{ kind: 'drop-after-accept' }, '提交结果未知'],
  [{ kind: 'task-fails', message: '没有人脸' }, '没有人脸'],
  [{ kind: 'task-never-ends' }, '任务处理超时，请稍后查看任务结果（任务ID: task-'],
] as const)('tells of %j', async (fault, error) => {
  await gateways.fail({ path, times: 1, ...fault });
  // Twenty attempts bound the case whose task never ends. `taskFailed` is true only where the
  // service itself reports the failure.
  expect(await createAndPoll(20)).toMatchObject({
    success: false,
    error: expect.stringContaining(error),
    taskFailed: fault.kind === 'task-fails',
  });
});
