import type { RequestFault } from '@sandbox/faults';
import { startGateways } from '@tests/builders/gateways';
import { modelRun } from '@tests/builders/modelRuns';
import { describe, expect, it, vi } from 'vitest';
import { installationAddresses } from '@/common/installation';
import { order } from '../../../tests/builders/paidOrder';
import type { ModelRequest } from '../contract/generationParams';
import { referencesOf } from '../contract/requestFields';
import type { TaskType } from '../contract/taskTypes';
import { getModelConfig } from '../definitions/modelConfigs';
import { humanizeErrorText } from '../errors/errorText';
import { parloProvider } from '../providers/registry';
import { mayBeCharged } from '../transport/failure';
import { getAdapterForTask, getVideoAdapter, videoAdapters } from './registry';

vi.mock('../media/probes', () => import('@tests/builders/mediaProbes'));

const gateways = startGateways();

type Kind = 'image' | 'video' | 'audio';
type Count = readonly [images: number, videos?: number, audios?: number];

const local = (kind: Kind, count = 0) =>
  Array.from({ length: count }, (_, index) => `data:${kind}/x;base64,${btoa(`${kind} ${index + 1}`)}`);

function run(model: string, taskType?: TaskType, [images, videos, audios]: Count = [0]): ModelRequest {
  return {
    model,
    taskType,
    prompt: '海边的猫',
    apiKey: gateways.key,
    order,
    apiEndpoint: gateways.address,
    referenceImages: local('image', images),
    referenceVideos: local('video', videos),
    referenceAudios: local('audio', audios),
    images: [],
    duration: 5,
    aspectRatio: '16:9',
  };
}

/** Each family has its own road to the gateway and back. */
describe.each(videoAdapters.map(adapter => [adapter.modelIds[0] ?? '', adapter] as const))(
  'the road of %s',
  (model, adapter) => {
    const endpoint = () => (model.startsWith('volcengine-') ? `${gateways.address}/ark-overseas/api/v3` : '');
    function submit() {
      const config = getModelConfig(model);
      const request = config
        ? modelRun(config, config.capabilities?.[0] ?? 'TXT2VID')
        : run(model, 'IMG2VID', [1]);
      // With references at an address, the submission is the only request.
      const [referenceImages, referenceVideos, referenceAudios] = Object.values(referencesOf(request)).map(
        list => list.map(() => 'https://a.test/reference'),
      );
      return adapter.callApi({
        ...request,
        referenceImages,
        referenceVideos,
        referenceAudios,
        apiEndpoint: endpoint(),
        apiKey: gateways.key,
        order,
      });
    }
    const poll = (taskId: string) =>
      getAdapterForTask(taskId)?.pollResult?.(taskId, gateways.key, endpoint()) as Promise<string>;

    it('never sends a wish twice that may have been accepted', async () => {
      const before = (await gateways.tasks()).length;
      await gateways.fail({ path: '/', kind: 'drop-after-accept', times: 1 });
      expect(mayBeCharged(await submit().catch(error => error))).toBe(true);
      expect(await gateways.tasks()).toHaveLength(before + 1);
    });

    it('ends at once when the login is refused, and with the upstream’s words when the task fails', async () => {
      await gateways.fail({ path: '/', kind: 'task-fails', message: '素材不合规', times: 1 });
      const taskId = await submit();
      const body = { error: { message: 'invalid token', code: 'invalid_api_key' } };
      await gateways.fail({ path: '/', kind: 'status', status: 401, body, times: 1 });
      const refused = await poll(taskId).catch(error => error);
      expect(humanizeErrorText(refused.message)).toMatch(/^密钥错误：登录令牌无效/);
      await expect(poll(taskId)).rejects.toThrow('素材不合规');
    });
  },
);

it('a mentioned picture is the subject that Vidu knows it by', async () => {
  const request = { ...run('viduq3', 'MULTI_REF', [3]), prompt: '@图片2追 @图片1' };
  expect(await getVideoAdapter('viduq3')?.callApi(request)).toMatch(/^vidu:/);
});

describe('the video form', () => {
  it.each<[Partial<ModelRequest> & { model: string }, string, number, object]>([
    [{ model: 'veo_3_1-fast', videoSize: '4K', aspectRatio: '4:3' }, 'veo_3_1-fast:', 2, { size: '16x9' }],
    [
      { model: 'veo_3_1', aspectRatio: '9:16', duration: undefined },
      'veo_3_1:',
      2,
      { size: '9x16', seconds: 8 },
    ],
    [{ model: 'sora-2', size: '1280x720', seconds: '4' }, 'sora:', 3, { size: '1280x720', seconds: 4 }],
  ])('of %j', async (fields, scope, references, form) => {
    const request = { ...run(fields.model, 'IMG2VID', [4]), ...fields };
    expect(await getVideoAdapter(fields.model)?.callApi(request)).toMatch(scope);
    const { body } = (await gateways.tasks()).at(-1) as {
      body: { model: string; input_reference: unknown[] };
    };
    expect(body).toMatchObject(form);
    expect(body.input_reference).toHaveLength(references);
    expect(body.model).toBe(fields.videoSize ? 'veo_3_1-fast-4K' : fields.model);
  });

  it('may be answered with the video itself, which no adapter polls', async () => {
    const body = { video_url: 'https://a.test/v.mp4' };
    await gateways.fail({ path: '/v1/videos', kind: 'status', status: 200, body });
    const submit = () => getVideoAdapter('sora-2')?.callApi(run('sora-2'));
    expect(await submit()).toBe('url:https://a.test/v.mp4');
    expect(getAdapterForTask('url:https://a.test/v.mp4')).toBeUndefined();
  });

  it('may name the place of a video that is still being made', async () => {
    const body = { id: 'video_7', status: 'queued', url: 'https://a.test/v.mp4' };
    await gateways.fail({ path: '/v1/videos', kind: 'status', status: 200, body });
    expect(await getVideoAdapter('sora-2')?.callApi(run('sora-2'))).toBe('sora:video_7');
  });
});

it.each<[string, Omit<RequestFault, 'path'>]>([
  ['that its gateway learns of a moment later', { kind: 'status', status: 404, times: 2 }],
  ['whose gateway is out of reach for a minute', { kind: 'drop-before-answer', times: 6 }],
])('a task %s is asked for again', async (_, fault) => {
  const taskId = (await getVideoAdapter('sora-2')?.callApi(run('sora-2'))) ?? '';
  await gateways.fail({ path: '/v1/videos/', ...fault });
  const video = getAdapterForTask(taskId)?.pollResult?.(taskId, gateways.key, gateways.address);
  await expect(video).resolves.toMatch(/\/content$/);
});

describe('the registry', () => {
  it('has one adapter for each model and each scope, and leaves the old tasks of "veo" alone', () => {
    for (const list of ['modelIds', 'taskScopes'] as const) {
      const claimed = videoAdapters.flatMap(adapter => adapter[list]);
      expect(new Set(claimed).size).toBe(claimed.length);
    }
    expect(getAdapterForTask('veo:wan:7')).toBeUndefined();
    expect(getAdapterForTask('sora')).toBe(getVideoAdapter('sora-2'));
    expect(getVideoAdapter('parlo-seedance-')).toBeUndefined();
  });
});

describe('quotes', () => {
  it('price the very body that a run sends, without an upload', async () => {
    const before = (await gateways.requests()).length;
    const request = { ...run('parlo-kling-pro', 'VIDEO_EDIT', [0, 1]), inputVideoSeconds: 6.2 };
    const quote = getVideoAdapter(request.model)?.buildQuoteRequest?.(request);
    expect(quote).toMatchObject({
      path: '/runninghub/v1/video-edit',
      body: { duration: 7, video_url: request.referenceVideos?.[0] },
    });
    expect(await gateways.requests()).toHaveLength(before);

    const priced = await fetch(`${gateways.address}/v1/quote`, {
      method: 'POST',
      headers: { Authorization: `Bearer ${gateways.key}` },
      body: JSON.stringify(quote),
    });
    expect(await priced.json()).toMatchObject({ success: true });

    const upstreamNames = { 'kling-v3.0-pro-edit': 'their-own-name' };
    vi.stubGlobal('TavrelInstallation', { ...installationAddresses(), upstreamNames });
    const renamed = getVideoAdapter(request.model)?.buildQuoteRequest?.(request);
    expect(renamed?.body).toEqual({ ...quote?.body, model: 'their-own-name' });
    vi.unstubAllGlobals();
    const incomplete = run('parlo-kling-pro', 'MOTION_CONTROL');
    expect(parloProvider.buildQuoteRequest(incomplete)).toBeUndefined();
  });
});
