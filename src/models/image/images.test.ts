/*
 * Runs the image routes end to end against test gateways that keep a list of the tasks they accept
 * and can be told to fail. One table of routes serves both the success test and the fault test.
 * Purchases are checked by comparing the number of tasks before and after a call, so a hidden
 * second submission shows up. Further cases cover files stored by the host, pictures held back,
 * queued orders, masked keys and price quotes.
 */
import { startGateways } from '@tests/builders/gateways';
import { openHostFiles } from '@tests/builders/hostFiles';
import sharp from 'sharp';
import { describe, expect, it, onTestFinished } from 'vitest';
import { addLogSink } from '@/common/log';
import { credentialNames } from '@/common/settings';
import { saveCredential } from '@/platform/credentials';
import { order } from '../../../tests/builders/paidOrder';
import type { ModelRequest } from '../contract/generationParams';
import { hasTaskFailed } from '../tasks/taskFailedError';
import { mayBeCharged } from '../transport/failure';
import { gatewayPost } from '../transport/gateway';
import { takeRequestId } from '../transport/requestIds';
import { geminiImageQuoteRequest, generateGeminiImage } from './gemini/geminiImage';
import { takePersistedImage } from './gemini/persistedImages';
import { generateGptImage, generateGptImageBatch, gptImageQuoteRequest } from './gpt/gptImage';
import { generateMjImagineImages, mjImagineQuoteRequest } from './midjourney/mjImagine';
import { generateRunningHubImage, runningHubImageQuoteRequest } from './runningHub/runningHubImage';
import { runningHubImageSchemas } from './runningHub/schemas';
import { gatewaySeedreamQuoteRequest, generateGatewaySeedreamImage } from './seedream/gatewaySeedream';
import { generateSeedreamOfficialImage } from './seedream/officialSeedream';

const gateways = startGateways();

/**
 * The picture is 4:3, the ratio that the GPT edits are expected to bring back: 1024 × 4 / 3 =
 * 1365.3, hence 1365x1024.
 */
const picture = await sharp({ create: { width: 40, height: 30, channels: 3, background: '#37a' } })
  .png()
  .toBuffer();
const reference = `data:image/png;base64,${picture.toString('base64')}`;

/**
 * The extra fields come last, so a test can replace the prompt, key or address, or remove the
 * address by passing undefined.
 */
const request = (model: string, more: Partial<ModelRequest> = {}): ModelRequest => ({
  model,
  prompt: '海边的猫',
  apiKey: gateways.key,
  order,
  apiEndpoint: gateways.address,
  ...more,
});

/** Loads an answered address as a page does. */
async function load(url: string) {
  const response = await fetch(url);
  expect(response.ok).toBe(true);
  const { width, height } = await sharp(await response.arrayBuffer()).metadata();
  return `${width}x${height}`;
}

/**
 * Wraps a maker of one picture so that it returns a list, as the batch and Midjourney makers do;
 * the tests can then treat all routes alike.
 */
const one = (make: (request: ModelRequest) => Promise<string>) => async (given: ModelRequest) => [
  await make(given),
];

type Route = [
  name: string,
  make: (request: ModelRequest) => Promise<string[]>,
  model: string,
  more: Partial<ModelRequest>,
  size: string,
];

const references = [reference, reference];
/**
 * The last entry of a row is the pixel size of the picture once loaded, not the size asked for.
 * For instance, 16:9 at '1k' gives 1024 × 16 / 9 = 1820.4, hence 1820x1024.
 */
const routes: Route[] = [
  [
    'Gemini',
    one(generateGeminiImage),
    'gemini-3-pro-image-preview',
    { referenceImages: references, aspectRatio: '16:9', imageSize: '1k' },
    '1820x1024',
  ],
  [
    'Gemini without a size',
    one(generateGeminiImage),
    'gemini-2.5-flash-image-preview[o]',
    { imageSize: '2K' },
    '1024x1024',
  ],
  [
    'GPT',
    one(generateGptImage),
    'gpt-image-2',
    { size: '1024x1536', quality: 'High', format: 'jpg' },
    '1024x1536',
  ],
  ['GPT, embedded', one(generateGptImage), 'gpt-image-2[o]', { size: '1024x1024' }, '1024x1024'],
  [
    'GPT edit',
    one(generateGptImage),
    'gpt-image-1.5-all',
    { urls: references, mask: reference, moderation: 'low' },
    '1365x1024',
  ],
  ['GPT batch', generateGptImageBatch, 'gpt-image-2-all', { n: 2.7 }, '1024x1024'],
  ['GPT edit batch', generateGptImageBatch, 'gpt-image-2.5', { urls: [reference], n: 3 }, '1365x1024'],
  [
    'Seedream of the gateway',
    one(generateGatewaySeedreamImage),
    'doubao-seedream-5.0-pro[o]',
    { image: references, imageSize: '1K', aspectRatio: '3:4' },
    '864x1152',
  ],
  [
    'Seedream of the platform',
    one(given => generateSeedreamOfficialImage({ ...given, apiEndpoint: `${gateways.address}/ark/api/v3/` })),
    'dola-seedream-5-0-pro-260628',
    { referenceImages: [reference], aspectRatio: '21:9' },
    '3136x1344',
  ],
  [
    'RunningHub',
    one(generateRunningHubImage),
    'rhart-image-n-pro',
    { urls: references, aspectRatio: '9:16' },
    '1024x1820',
  ],
  [
    'Midjourney imagine',
    generateMjImagineImages,
    'mj_imagine',
    { aspectRatio: '4:3', chaos: 9 },
    '1365x1024',
  ],
];

describe('every image route', () => {
  it.each(routes)('gives pictures that the page can load: %s', async (_, make, model, more, size) => {
    const urls = await make(request(model, more));
    // A batch is recognised by its function and rounds n down as the maker does, so 2.7 means two
    // pictures. An imagine order brings four.
    const count = model === 'mj_imagine' ? 4 : make === generateGptImageBatch ? Math.floor(more.n ?? 1) : 1;
    expect(urls).toHaveLength(count);
    for (const url of urls) expect(await load(url)).toBe(size);
  });

  /** The path of what is paid for; references may go up before it. */
  const submissionPath = (model: string) =>
    model === 'mj_imagine' ? '/mj/submit' : model.startsWith('rhart') ? '/runninghub' : '/';

  // isLost marks faults after which the caller can't know whether the order went through, and
  // accepted is the number of tasks the gateway has gained by then. A 524 is lost although it has
  // a status. A drop before the answer is lost too, though nothing was accepted.
  const faults = [
    { kind: 'status', status: 401 },
    { kind: 'status', status: 500 },
    { kind: 'status', status: 524, body: '<html>a time-out occurred', isLost: true },
    { kind: 'nonsense' },
    { kind: 'drop-before-answer', isLost: true },
    { kind: 'drop-after-accept', isLost: true, accepted: 1 },
    { kind: 'drop-in-body', isLost: true, accepted: 1 },
  ] as const;

  it.each(routes)('buys once and shows no key, whatever fails: %s', async (_, make, model, more) => {
    const lines: string[] = [];
    const stopLog = addLogSink((_, __, line) => lines.push(line));
    // The refusal repeats the key on purpose; otherwise the search for it at the end would prove
    // little.
    const body = { error: { message: `no channel for ${gateways.key}` } };
    for (const fault of faults) {
      // Takes the expectations out of the fault, leaving in play only what the gateway is told to
      // do.
      const { isLost = false, accepted = 0, ...play } = { isLost: false, accepted: 0, ...fault };
      const before = (await gateways.tasks()).length;
      // The fault has to be set before the call and applies once, so a silent second attempt would
      // get through and be counted. A fault with its own body, such as the 524, replaces the
      // shared one because play is spread last.
      await gateways.fail({ path: submissionPath(model), times: 1, body, ...play });
      const error = await make(request(model, more)).catch(failure => failure);
      // If the call succeeded after all, error would be a list of addresses and fail here.
      expect(error, fault.kind).toBeInstanceOf(Error);
      // A nonsense answer is left out: for it, only the error and the number of tasks are checked.
      if (isLost || fault.kind === 'status') expect(mayBeCharged(error), JSON.stringify(fault)).toBe(isLost);
      expect((await gateways.tasks()).length - before, fault.kind).toBe(accepted);
      // JSON shows fields attached to the error, such as a reply kept as data, which the message
      // alone would hide.
      lines.push(`${error.message} ${JSON.stringify(error)}`);
    }
    stopLog();
    expect(lines.join()).not.toContain(gateways.key);
  });
});

it('leaves a Gemini picture with the host, and never asks again for one that may have been made', async () => {
  const { root } = await openHostFiles();
  const bridge = globalThis.DesktopBridge;
  // The bridge is global, so it is put back even when an expectation fails.
  onTestFinished(() => {
    globalThis.DesktopBridge = bridge;
  });
  const getStorageConfig = async () => ({ success: true, rootPath: root }) as const;
  globalThis.DesktopBridge = { ...bridge, getStorageConfig };
  const wish = request('gemini-3.1-flash-image-preview', { debugResultId: 'node-7' });
  const url = await generateGeminiImage(wish);
  // The request id is filed under the debugResultId that was given with the request.
  expect(takeRequestId('node-7')?.requestId).toMatch(/^sandbox-/);
  const stored = takePersistedImage(url);
  expect(stored).toMatchObject({ mimeType: 'image/png', thumbnail: expect.stringMatching(/^data:/) });
  expect(url).toBe(`asset://${stored?.localFilePath}`);
  expect((await sharp(stored?.localFilePath).metadata()).width).toBe(1024);

  const before = (await gateways.tasks()).length;
  // The gateway takes the order and then drops the connection. The error must say that a charge is
  // possible, and the count must rise by exactly one; a repeated request would make it two.
  await gateways.fail({ path: '/v1beta', kind: 'drop-after-accept', times: 1 });
  await expect(generateGeminiImage(wish)).rejects.toSatisfy(mayBeCharged);
  expect(await gateways.tasks()).toHaveLength(before + 1);
});

it.each([
  ['gemini-3-pro-image-preview', '违规提示词'],
  ['gemini-3-pro-image-preview', '违规画面'],
  ['gemini-3-pro-image-preview', '没有画面'],
  ['seedream-4-5-251128', '违规画面'],
])(
  'a picture that is held back costs nothing, and nobody is asked about paying twice: %s %s',
  async (model, prompt) => {
    const make = model.startsWith('gemini') ? generateGeminiImage : generateSeedreamOfficialImage;
    // Only the Gemini rows use the gateway's address; the Seedream row passes none.
    const apiEndpoint = model.startsWith('gemini') ? gateways.address : undefined;
    const error = await make(request(model, { prompt, apiEndpoint })).catch(given => given);
    // Comparing both answers as a pair shows at once which one is wrong: the task has failed for
    // certain, and so no charge is in doubt.
    expect([hasTaskFailed(error), mayBeCharged(error)]).toEqual([true, false]);
  },
);

it('an order that waits in the queue of the Midjourney relay brings its pictures too', async () => {
  const orders = ['海边的猫', '山上的狗'].map(prompt =>
    generateMjImagineImages(request('mj_imagine', { prompt })),
  );
  // Both orders are started before either is awaited, so they overlap at the relay, and each must
  // still end with its own four pictures.
  expect((await Promise.all(orders)).map(images => images.length)).toEqual([4, 4]);
});

it('hides a key that looks like any other id', async () => {
  const apiKey = crypto.randomUUID();
  // A random UUID has no prefix that would give it away as a key. It is stored as a credential
  // before the call, and the refusal that repeats it must come out as 'no ***'.
  await saveCredential(credentialNames.volcengineKey, apiKey);
  await gateways.fail({
    path: '/ark',
    kind: 'status',
    status: 401,
    body: { message: `no ${apiKey}` },
    times: 1,
  });
  const apiEndpoint = `${gateways.address}/ark/api/v3`;
  const failure = generateSeedreamOfficialImage(request('seedream-4-5-251128', { apiKey, apiEndpoint }));
  await expect(failure).rejects.toThrow('no ***');
});

it('sends every model of the task API what it takes', async () => {
  // Several values are extreme on purpose, such as width 99, height 5000 and seed -1, so each
  // model's payload has to bring them into a form its endpoint accepts.
  const settings = {
    aspectRatio: 'auto',
    imageSize: '2K',
    quality: 'high',
    width: 99,
    height: 5000,
    seed: -1,
  };
  // Each model runs twice, without and with references, and all runs go out together.
  const runs = Object.keys(runningHubImageSchemas).flatMap(model =>
    [{}, { urls: references }].map(async more => {
      const url = await generateRunningHubImage(request(model, { ...settings, chaos: 150, ...more }));
      expect(url).toContain('/media/');
    }),
  );
  await Promise.all(runs);
});

it.each([
  ['gemini-3-pro-image-preview', geminiImageQuoteRequest, {}],
  ['gpt-image-2', gptImageQuoteRequest, {}],
  ['gpt-image-2', gptImageQuoteRequest, { urls: ['asset://local'] }],
  ['rhart-image-n-pro', runningHubImageQuoteRequest, {}],
  ['doubao-seedream-5.0-pro[o]', gatewaySeedreamQuoteRequest, {}],
  ['mj_imagine', mjImagineQuoteRequest, {}],
])('asks the price of what it would send: %s', async (model, describe, more) => {
  const quote = describe(request(model, more));
  const { data } = await gatewayPost(`${gateways.address}/v1/quote`, gateways.key, quote);
  expect(data.amount).toBeGreaterThan(0);
});
