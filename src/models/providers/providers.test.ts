/*
 * Drives the three registered providers through test gateways and checks the bodies they send, the
 * addresses they return and the words of their failures. `wish` builds a request with the shared
 * key and order, and `lastBody` reads back what the newest task was sent with. The tests of
 * earlier tasks start a service of their own, because their answers depend on the path asked.
 */
import { startGateways } from '@tests/builders/gateways';
import { startService } from '@tests/builders/service';
import { describe, expect, it } from 'vitest';
import { order } from '../../../tests/builders/paidOrder';
import type { ModelRequest } from '../contract/generationParams';
import { midjourneyProvider, parloProvider, tavrelProvider } from './registry';

const gateways = startGateways();

/**
 * `more` is spread last, so a case can replace any default.
 */
const wish = (model: string, more: Partial<ModelRequest> = {}): ModelRequest => ({
  model,
  prompt: '猫',
  apiKey: gateways.key,
  order,
  ...more,
});
const png = (text: string) => `data:image/png;base64,${btoa(text)}`;
/**
 * Reads the last entry, so it belongs right after the call it checks; undefined when there is no
 * task.
 */
const lastBody = async () => (await gateways.tasks()).at(-1)?.body;

describe('the product’s gateway', () => {
  // A row holds a model, the request's fields and the fields expected in the body. Some rows give
  // both a size and a ratio, where only the size, or neither, may go through.
  it.each<[string, Partial<ModelRequest>, object]>([
    [
      'z-image-turbo',
      { size: '1024x1024', aspectRatio: '1:1' },
      { n: 1, prompt_extend: true, watermark: false, size: '1024x1024' },
    ],
    [
      'qwen-image-edit-2509',
      { image: [png('a'), png('b')], size: '1024x1024', aspectRatio: '1:1' },
      { image: png('a') },
    ],
    [
      'jimeng-4.5',
      { image: [png('a'), png('b')], size: '16:9', imageSize: '2K' },
      { image: [png('a'), png('b')], size: '16:9', imageSize: '2K', watermark: false },
    ],
    ['doubao-seedream-4-0-250828', { image: png('a') }, { image: png('a'), watermark: false }],
  ])('gets what %s takes, and no more', async (model, more, body) => {
    await tavrelProvider.callApi(wish(model, more));
    // `toEqual` fails on an extra field as well, which checks the "no more" of the title.
    expect(await lastBody()).toEqual({ model, prompt: '猫', ...body });
  });

  it.each([
    ['说明 ![猫](https://a.test/1.png) 完成', 'https://a.test/1.png'],
    [' https://a.test/2.png\n', 'https://a.test/2.png'],
  ])('has a chat model draw: %j', async (content, url) => {
    const body = { choices: [{ message: { content } }] };
    // With status 200, `fail` serves to set the text that the chat route answers with.
    await gateways.fail({ path: '/v1/chat', kind: 'status', status: 200, body });
    expect(await tavrelProvider.callApi(wish('grok-3-image'))).toBe(url);
  });

  it('says what a chat model said instead of drawing, and which models it lacks', async () => {
    // The pattern below allows exactly 500 characters after the heading, so 600 show where the
    // text is cut.
    const body = { choices: [{ message: { content: '不'.repeat(600) } }] };
    await gateways.fail({ path: '/v1/chat', kind: 'status', status: 200, body });
    const drawing = tavrelProvider.callApi(wish('grok-3-image', { aspectRatio: '16:9' }));
    await expect(drawing).rejects.toThrow(/返回了文本而不是图片\n\n返回内容：\n不{500}$/);
    await expect(tavrelProvider.callApi(wish('unknown'))).rejects.toThrow('不支持的模型: unknown');
    await expect(tavrelProvider.callVideo(wish('unknown'))).rejects.toThrow('未匹配任何 video adapter');
  });
});

describe('tasks of earlier versions', () => {
  const done = { status: 'SUCCEEDED', output: { video_url: 'https://a.test/v.mp4' } };

  // The ids lose `veo:` on the way, and what is left picks the route. `veo3.1:7` is asked for as
  // `grok:veo3.1:7` first and by its bare form after the refusal; `%3A` is the encoded colon.
  it.each<[taskId: string, asked: string[], url: string]>([
    ['veo:wan:7', ['/alibailian/api/v1/tasks/7'], 'https://a.test/v.mp4'],
    ['veo:grok:7', ['/v1/video/query?id=grok%3A7'], 'https://a.test/v.mp4'],
    [
      'veo:veo3.1:7',
      ['/v1/video/query?id=grok%3Aveo3.1%3A7', '/v1/video/query?id=veo3.1%3A7'],
      'https://a.test/v.mp4',
    ],
    ['veo:7', ['/v1/videos/7'], '/v1/videos/7/content'],
  ])('are found where they were made: %s', async (taskId, asked, url) => {
    await using service = await startService(({ path }) => {
      if (path === '/v1/video/query?id=grok%3Aveo3.1%3A7') return { status: 400, body: {} };
      // The videos route names no address here, so the result has to be the content path built
      // from the id.
      return { body: path.startsWith('/v1/videos') ? { status: 'completed', progress: 1 } : done };
    });
    const progress: number[] = [];
    const video = await tavrelProvider.pollResult(taskId, gateways.key, service.address, percent =>
      progress.push(percent),
    );
    expect(video).toContain(url);
    expect(service.requests.map(({ path }) => path)).toEqual(asked);
    // `done` carries no progress, so for those rows this 100 comes from the success itself.
    expect(progress.at(-1)).toBe(100);
  });

  it('go on while one of their names is answered, and fail with the upstream’s words', async () => {
    await using service = await startService(({ path }, index) => {
      // The form with `grok:` is refused in each round, so a round takes two requests. More than
      // two in the end prove that the running answer led to another round.
      if (path.includes('grok')) return { status: 400, body: {} };
      return { body: index < 3 ? { status: 'running' } : { status: 'failed', error_msg: '素材不合规' } };
    });
    const video = tavrelProvider.pollResult('veo:veo3.1:7', gateways.key, service.address);
    await expect(video).rejects.toThrow('生成失败: 素材不合规');
    expect(service.requests.length).toBeGreaterThan(2);
  });
});

describe('Midjourney', () => {
  it('gives an image with buttons, which make the next image', async () => {
    // Seven references go in and five are sent. The lost one stands past the limit, so it is never
    // loaded and can't end the run.
    const references = Array.from({ length: 6 }, (_, index) => png(`${index}`));
    const image = await midjourneyProvider.callApiWithButtons(
      wish('midjourney-niji-6', { aspectRatio: '16:9', referenceImages: [...references, 'asset://lost'] }),
    );
    expect(await lastBody()).toMatchObject({
      botType: 'NIJI_JOURNEY',
      prompt: '猫 --ar 16:9',
      base64Array: references.slice(0, 5),
    });
    const [button] = image.buttons as { customId: string }[];
    const action = { apiKey: gateways.key, order, taskId: image.taskId, customId: button?.customId ?? '' };
    expect(await midjourneyProvider.callAction(action)).toMatch(/^http/);
    // The provider keeps no list of tasks, so the unknown id reaches the gateway, and its refusal
    // comes back with the hint about expiry.
    const expired = midjourneyProvider.callAction({ ...action, taskId: 'gone' });
    await expect(expired).rejects.toThrow(/原始任务是否已过期/);
  });

  it('takes flags for style and ratio, and orders nothing without a reference that cannot be sent', async () => {
    // Here is no canvas that could make it smaller.
    const large = `data:image/png;base64,${btoa('x'.repeat(4 * 1024 * 1024))}`;
    // The broken reference is second in both cases, which checks the counting from 1. The large
    // one holds 4194304 bytes, above the limit of 3145728.
    for (const [lost, reason] of [
      [large, '第 2 张参考图超过 3 MB'],
      ['asset://lost', '第 2 张参考图读取失败'],
    ] as const) {
      const request = wish('midjourney-v6', { referenceImages: [png('a'), lost] });
      await expect(midjourneyProvider.callApi(request)).rejects.toThrow(reason);
    }
    await midjourneyProvider.callApi(wish('midjourney-v6-raw', { aspectRatio: '1:1' }));
    expect(await lastBody()).toMatchObject({ prompt: '猫 --style raw --ar 1:1' });
    await midjourneyProvider.callApi(wish('midjourney-v6', { aspectRatio: 'auto' }));
    expect(await lastBody()).toMatchObject({ botType: 'MID_JOURNEY', prompt: '猫' });
  });
});

describe('the maker’s gateway', () => {
  it('refuses what it doesn’t serve, and a single image of a model that makes four', async () => {
    await expect(parloProvider.callApi(wish('veo3.1'))).rejects.toThrow('ParloAI 不支持此模型: veo3.1');
    await expect(parloProvider.callApi(wish('mj_imagine'))).rejects.toThrow('一次固定生成 4 张');
    await expect(parloProvider.callImageBatchApi(wish('gemini-3-pro-image-preview'))).rejects.toThrow(
      '不支持',
    );
    // The model that `callApi` rejects gives an empty quote here, not an error.
    expect(parloProvider.buildQuoteRequest(wish('veo3.1'))).toBeUndefined();
  });

  it('prices an edit by its form', () => {
    // The reference address makes this an edit. Nothing is awaited, since a quote is built without
    // sending.
    const quote = parloProvider.buildQuoteRequest(wish('gpt-image-2', { urls: ['https://a.test/1.png'] }));
    expect(quote).toMatchObject({ path: '/v1/images/edits', body: { n: 1 } });
  });
});
