/*
 * Exercises submission, polling and reply reading, partly against local gateways and partly on
 * plain objects. The gateway tests share one set of gateways: they order a task there, plant
 * faults with `gateways.fail`, and check what the caller gets to see. A fault has to be planted
 * before the call that it is to hit, so the order of the lines within a test matters. The reader
 * tests need no gateway and pin down which field wins when a reply offers several.
 */
import { startGateways } from '@tests/builders/gateways';
import { describe, expect, it, vi } from 'vitest';
import { order } from '../../../tests/builders/paidOrder';
import { BaseProvider } from '../providers/baseProvider';
import { classifyDeliveryOutcome } from '../transport/deliveryOutcome';
import { mayBeCharged } from '../transport/failure';
import {
  parseGatewayTaskStatus,
  pollGatewayTask,
  pollGatewayTaskUrl,
  submitGatewayTask,
} from './gatewayTask';
import { extractImageResult, extractImageResults, findImageInResponse } from './imageResult';
import { isTaskSucceeded, pollImageTask } from './imageTask';
import { formatTaskFailure } from './taskFailure';
import {
  extractVideoTaskId,
  isUpstreamStillRetrying,
  readTaskMediaUrl,
  readTaskProgress,
  readTaskStatus,
  videoContentUrlFromReply,
} from './taskReply';
import { interpretVideoQueryReply, interpretVideosReply, pollVideoQueryTask } from './videoPoll';

const gateways = startGateways();
const text = { model: 'wan-2.6-t2v', prompt: '一只猫', duration: 1 };
/**
 * Orders a new task at each call and resolves to its id. The image tests and the base provider's
 * use it too, although it orders a video: they check the polling, not the kind of media.
 */
const start = () =>
  submitGatewayTask(gateways.address, { apiKey: gateways.key, order }, 'text-to-video', text);

describe('gateway tasks', () => {
  it('run from submission to a clip that can be loaded', async () => {
    const onProgress = vi.fn();
    const id = await start();
    const url = await pollGatewayTaskUrl(gateways.address, gateways.key, id, 'video', onProgress);
    expect(onProgress).toHaveBeenLastCalledWith(100);
    // Loads the address as well, since a well-formed one could still lead nowhere.
    expect((await fetch(url)).headers.get('content-type')).toBe('video/mp4');
  });

  it('end with the upstream’s words when they fail', async () => {
    // Planted before `start()` runs inside the next statement, so that the task ordered there is
    // the one that fails.
    await gateways.fail({ path: '/runninghub', kind: 'task-fails', message: '素材不合规', times: 1 });
    const task = pollGatewayTask(gateways.address, gateways.key, await start(), 'video');
    await expect(task).rejects.toThrow('生成失败: 素材不合规');
  });

  it('survive passing faults of their polls, and give up on a refusal', async () => {
    const id = await start();
    // The task is ordered first and the path is that of the tasks, so the dropped connections meet
    // the polls and not the submission.
    await gateways.fail({ path: '/runninghub/v1/tasks', kind: 'drop-before-answer', times: 9 });
    await expect(pollGatewayTask(gateways.address, gateways.key, id, 'video')).resolves.toHaveProperty(
      'results',
    );
    // No task has this id. The 404 must come through with its status instead of being waited out
    // like the dropped connections above.
    await expect(pollGatewayTask(gateways.address, gateways.key, 'nothing', 'video')).rejects.toMatchObject({
      status: 404,
    });
  });

  it('say why a submission is refused, and mark one whose fate is unknown', async () => {
    const refused = submitGatewayTask(gateways.address, { apiKey: gateways.key, order }, 'video-edit', {
      model: 'wan-2.7-video-edit',
    });
    await expect(refused).rejects.toThrow('video_url: video-edit needs it');
    // The gateway takes the order but its answer is lost. The caller can't know whether a task
    // runs, so the failure must count as possibly charged.
    await gateways.fail({ path: '/runninghub', kind: 'drop-after-accept', times: 1 });
    expect(mayBeCharged(await start().catch(error => error))).toBe(true);
  });

  // All of these arrive with HTTP status 200, so only the body can tell a refusal. The first two
  // state a reason and count as rejected, hence not charged. The last two hold neither an id nor a
  // reason: a task may exist, and the outcome stays unknown.
  it.each([
    [
      { task_id: '', base_resp: { status_code: 1026, status_msg: 'input new_sensitive' } },
      'input new_sensitive',
    ],
    [{ code: 1102, message: 'Account balance not enough' }, 'Account balance not enough'],
    [{ code: 'success', data: '' }, undefined],
    [{}, undefined],
  ])('are refused in the upstream’s words, or of unknown fate: %j', async (body, words) => {
    await gateways.fail({ path: '/runninghub', kind: 'status', status: 200, body });
    // Turns the rejection into a value, so that several expectations can look at the same error.
    const failure = await start().catch(error => error);
    expect(mayBeCharged(failure)).toBe(words === undefined);
    if (words) expect(failure.message).toBe(words);
    expect(classifyDeliveryOutcome(failure)).toBe(words ? 'rejected' : 'unknown');
  });

  // `task_id` goes before `id`, and a numeric id becomes text. In the last row `data` is 0, and
  // the `task_id` beside it isn't used: the submission fails for want of an id.
  it.each([
    [{ data: { id: 7, task_id: 'task-8' } }, 'task-8'],
    [{ data: { id: 7 } }, '7'],
    [{ data: 0, task_id: 'task-8' }, undefined],
  ])('are named by %j: %s', async (body, taskId) => {
    await gateways.fail({ path: '/runninghub', kind: 'status', status: 200, body });
    if (taskId) expect(await start()).toBe(taskId);
    else await expect(start()).rejects.toThrow('RunningHub 未返回任务 ID');
  });

  it('read a status wherever it stands', () => {
    // "45%" is read as the number 45, the empty result is dropped, and `resultUrl` comes from the
    // first result that has an address, here the second one.
    expect(
      parseGatewayTaskStatus({
        data: { status: 'DONE', progress: '45%', results: [{ text: 'a' }, { url: 'u' }, {}] },
      }),
    ).toMatchObject({ status: 'DONE', progress: 45, resultUrl: 'u', results: [{ text: 'a' }, { url: 'u' }] });
    // This reader leaves a fraction as it is, whereas `readTaskProgress` would turn 0.45 into 45.
    expect(parseGatewayTaskStatus({ progress: 0.45 })).toEqual({ progress: 0.45 });
  });
});

describe('video polls', () => {
  const poll = (taskId: string) =>
    pollVideoQueryTask({ apiKey: gateways.key, baseUrl: gateways.address, taskId, interval: 1 });
  const startVideo = async () => {
    const form = new FormData();
    for (const [name, value] of Object.entries({ model: 'sora-2', prompt: '海', seconds: '1' }))
      form.set(name, value);
    // No content type is set: `fetch` adds the multipart one together with its boundary, without
    // which the form couldn't be parsed.
    const headers = { Authorization: `Bearer ${gateways.key}` };
    const reply = await fetch(`${gateways.address}/v1/videos`, { method: 'POST', headers, body: form });
    return extractVideoTaskId(await reply.json()) ?? '';
  };

  it('take the videos path where a gateway has no query path', async () => {
    const id = await startVideo();
    expect(await poll(id)).toMatch(/\/media\/.+mp4$/);
    // With the query path answering 404, the poll has to move to the videos path. The finished
    // video is named there by its id, so the address is built from that and differs in form from
    // the first one.
    await gateways.fail({ path: '/v1/video/query', kind: 'status', status: 404, times: 1 });
    expect(await poll(id)).toBe(`${gateways.address}/v1/videos/${id}/content`);
    expect((await fetch(await poll(id))).ok).toBe(true);
  });

  it('tell running, failed and finished apart', () => {
    // Both interpreters answer null while the task runs, the address once it is done, and throw
    // when it has failed or has finished without an address.
    const query = interpretVideoQueryReply;
    const videos = (reply: object) => interpretVideosReply(reply, 'https://g.test/v1/videos/1');
    const onProgress = vi.fn();
    expect(query({ status: 'pending' }, onProgress)).toBeNull();
    // The reply gives no number, so the 10 comes from the stage "pending".
    expect(onProgress).toHaveBeenCalledWith(10, expect.anything());
    // An address beside a running state is that of a preview and must not end the poll. The next
    // case has an address and no state at all, which does count as finished.
    expect(query({ status: 'processing', video_url: 'https://preview.test' })).toBeNull();
    expect(query({ video_url: 'https://a.test/v.mp4' })).toBe('https://a.test/v.mp4');
    expect(() => query({ status: 'completed' })).toThrow('Veo 任务已完成，但未返回 video_url');
    expect(() => query({ status: 'failed', error_msg: '违规' })).toThrow('生成失败: 违规');
    // The overall state says failed while the step still runs: the upstream is retrying, so the
    // poll goes on.
    expect(videos({ status: 'failed', detail: { status: 'running' } })).toBeNull();
    // The id begins with "video_", so the address can be built from it and the gateway part of the
    // polled URL. Without any id, as in the next case, nothing is left to return.
    expect(videos({ status: 'done', id: 'video_7' })).toBe('https://g.test/v1/videos/video_7/content');
    expect(() => videos({ status: 'done' })).toThrow('任务已成功，但未返回媒体 URL');
  });
});

describe('reply readers', () => {
  // The boundary lies at 1, which means one percent, while 0.5 means half. Larger values are
  // rounded and capped at 100, and a text that is no number is passed over in favour of the next
  // field.
  it.each([
    [{ progress: 1 }, 1],
    [{ progress: '0.5' }, 50],
    [{ data: { progress: 37.6 } }, 38],
    [{ progress: 250 }, 100],
    [{ progress: 'soon', percent: 7 }, 7],
    [{}, undefined],
  ])('progress of %j is %s', (reply, progress) => expect(readTaskProgress(reply)).toBe(progress));

  it('look in a fixed order of preference', () => {
    // `output` is searched before `data`, although `data` comes first in the object.
    expect(readTaskStatus({ data: { state: 'b' }, output: { taskStatus: 'a' } })).toBe('a');
    expect(readTaskMediaUrl({ data: { content: '![v](https://a.test/v.mp4)' } })).toBe(
      'https://a.test/v.mp4',
    );
    expect(readTaskMediaUrl({ task_result: { videos: [{ url: 'https://k.test' }] } })).toBe('https://k.test');
    // The `id` at the top is nearer but less exact: a `task_id` in any place goes first.
    expect(extractVideoTaskId({ id: 'request', data: { task_id: 'task' } })).toBe('task');
    expect(extractVideoTaskId({ data: 'bare' })).toBe('bare');
    // The reply calls itself a video, yet "task_" in the id shows that it names the task, so no
    // address may be built.
    expect(videoContentUrlFromReply({ id: 'task_1', object: 'video' }, 'https://g.test')).toBeUndefined();
  });

  // The state is "failed" in each row, so the other fields alone decide. A pause counts as a retry
  // without a reason or with the upstream's general one, but not with "违规", which is a verdict on
  // the content.
  it.each([
    [{ error_sleep: 5 }, true],
    [{ error_sleep: 5, error_msg: '生成过程中出现异常，重试中' }, true],
    [{ error_sleep: 5, error_msg: '违规' }, false],
    [{ retry_count: 1, max_retries: 3 }, true],
    [{ data: { running: true } }, true],
    [{}, false],
  ])('a failed task with %j still retries: %s', (reply, retries) =>
    expect(isUpstreamStillRetrying(reply, 'failed')).toBe(retries),
  );
});

describe('images', () => {
  const png = `iVBORw0KGgo${'A'.repeat(100)}`;

  it('are found in every shape', () => {
    // The declared format decides the media type, with "jpg" written as "image/jpeg". Further
    // down, the same data without a declared format is labelled as PNG.
    expect(extractImageResult({ data: [{ b64_json: png }], output_format: 'jpg' })).toBe(
      `data:image/jpeg;base64,${png}`,
    );
    expect(extractImageResults({ data: [{ url: 'a' }, { url: 'b' }] })).toEqual(['a', 'b']);
    expect(extractImageResults({ image_url: 'c' })).toEqual(['c']);
    expect(findImageInResponse({ data: { content: '好的 ![猫](https://a.test/1.png) ' } })).toBe(
      'https://a.test/1.png',
    );
    expect(findImageInResponse({ result: { b64_json: png } })).toBe(`data:image/png;base64,${png}`);
    // An image embedded in Markdown as a data URL is accepted just like a web address.
    expect(findImageInResponse({ data: { content: '![x](data:image/png;base64,AAAA)' } })).toBe(
      'data:image/png;base64,AAAA',
    );
    // Undefined, not an error: `pollDrawResult` takes it to mean that the image isn't there yet
    // and asks again.
    expect(findImageInResponse({ message: '没有图' })).toBeUndefined();
  });

  it('of a task are polled on their path, Grok’s under either form of the id', async () => {
    const id = await start();
    const onProgress = vi.fn();
    expect(await pollImageTask(id, gateways.key, gateways.address, { onProgress })).toContain('/media/');
    expect(onProgress).toHaveBeenLastCalledWith(100);

    // Three refusals with 400 don't end a Grok poll, whereas the 401 planted afterwards does, and
    // its message reaches the caller.
    await gateways.fail({ path: '/v1/video/query', kind: 'status', status: 400, times: 3 });
    expect(await pollImageTask(`grok:${id}`, gateways.key, gateways.address)).toContain('/media/');
    await gateways.fail({
      path: '/v1/video/query',
      kind: 'status',
      status: 401,
      body: { message: 'no access' },
    });
    await expect(pollImageTask(`grok:${id}`, gateways.key, gateways.address)).rejects.toThrow('no access');
  });

  it('that failed are described with what the upstream said', () => {
    // The state stands under `data` and is capitalised: both the search through the places and the
    // lower-casing are needed.
    expect(isTaskSucceeded({ data: { state: 'Done' } })).toBe(true);
    expect(formatTaskFailure({ data: { message: '违规' } }, '生成失败')).toBe('生成失败: 违规');
    // Without a message the reply itself is shown, indented by two spaces and beginning with the
    // id.
    expect(formatTaskFailure({ id: 7 }, '生成失败')).toMatch(/^生成失败: no detailed error\n\{\n {2}"id": 7/);
  });
});

describe('the base provider', () => {
  const provider = () =>
    new BaseProvider({ providerId: 'tavrel', name: 'Tavrel', baseUrl: gateways.address });

  it('polls the draw path, and shows a success without an address instead of waiting on', async () => {
    const id = await start();
    await gateways.fail({ path: '/v1/draw/result', kind: 'drop-before-answer', times: 2 });
    expect(await provider().pollResult(id, gateways.key)).toContain('/media/');
    // Here a success without an address is an error at once. `pollImageTask` would go on asking
    // after the same reply.
    await gateways.fail({
      path: '/v1/draw/result',
      kind: 'status',
      status: 200,
      body: { status: 'success' },
    });
    await expect(provider().pollResult(id, gateways.key)).rejects.toThrow('未在响应中找到媒体链接');
  });

  it('translates known failures', () => {
    expect(provider().extractErrorMessage({ error: { message: 'OUTPUT_MODERATION hit' } })).toContain(
      '敏感信息',
    );
    // A reason that matches no known failure is passed on unchanged.
    expect(provider().extractErrorMessage({ fail_reason: '别的' })).toBe('别的');
  });
});
