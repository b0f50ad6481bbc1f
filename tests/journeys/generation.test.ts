/*
 * Asks the app's model functions for a text, a picture and a clip from inside the page, with a
 * gateway key that is made once after logging in. The functions are called directly, without nodes
 * or a run button. What comes back is judged by loading it in the page, and what reached the
 * gateway by the sandbox's record of requests.
 */
import { beforeAll, expect, test } from 'vitest';
import type { PaidOrder } from '@/models/transport/paidOrder';
import { logIn, sandboxRequests, setFault } from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { page } = studio;

/** The key with which the account pays for what its models make. */
const newGatewayKey = () =>
  page.evaluate(async () => {
    const account = localStorage.getItem('tavrel_account_id') ?? '';
    const token = (await DesktopBridge?.credentials?.readAll())?.tavrel_system_token ?? '';
    // Creating a token does not hand out its key here: the list gives the id, and the key is asked
    // for with it. Anything missing on the way ends as an empty string, which the check in
    // beforeAll rejects.
    await DesktopBridge?.apiProxyCreateToken?.(account, token, 'journey');
    const list = await DesktopBridge?.apiProxyGetTokenList?.(account, token);
    const keys = (list?.data as { items: { id: number }[] } | undefined)?.items;
    const answer = await DesktopBridge?.apiProxyGetTokenKey?.(account, token, keys?.at(-1)?.id ?? 0);
    return answer?.data?.key ?? '';
  });

let apiKey = '';
beforeAll(async () => {
  await logIn(studio);
  apiKey = await newGatewayKey();
  expect(apiKey).toMatch(/^sk-/);
});

test('text shows while it is written, and a stop ends the request at the gateway', async () => {
  const path = '/v1/chat/completions';
  await setFault(studio, { path, kind: 'stall', times: 1 });
  // Listening starts before the question is sent, or the request could pass unnoticed.
  const passesHost = page.waitForRequest(request => request.url().includes('/~gateway/'));
  const text = await page.evaluate(async key => {
    const models = await TavrelDeveloper?.models();
    const stop = new AbortController();
    const order = { leaves: async () => {} } as PaidOrder;
    const wish = { apiKey: key, order, model: 'gpt-5.4' };
    const question = { role: 'user', content: '海边有什么？' } as const;
    return new Promise<string>((resolve, reject) => {
      // The first piece of text stops the request, so the promise resolves with the beginning of
      // an answer. The stall keeps the gateway from finishing before that.
      models?.streamTextCompletion([question], wish, stop.signal, () => stop.abort(), resolve, reject);
    });
  }, apiKey);
  expect(text).toMatch(/^我是练/);
  expect((await passesHost).url()).toContain(path);

  const requests = () => sandboxRequests(studio);
  // The gateway notices a broken connection a little later, hence the polling.
  await expect.poll(requests).toContainEqual(expect.objectContaining({ path, isAbandoned: true }));
});

test('a picture and a clip come back from their models, the clip also after a restart, and show in the page', async () => {
  const { picture, clip } = await page.evaluate(async key => {
    const models = await TavrelDeveloper?.models();
    const order = { leaves: async () => {} } as PaidOrder;
    const wish = { apiKey: key, order, apiProvider: 'parlo', prompt: '海边的猫', aspectRatio: '16:9' };
    const [made, task] = await Promise.all([
      models?.generateImage({ ...wish, model: 'rhart-image-g-2', taskType: 'TXT2IMG', imageSize: '1K' }),
      models?.startTavrelVideoTask({ ...wish, model: 'parlo-kling-std', taskType: 'TXT2VID', duration: 3 }),
    ]);
    return { picture: made ?? '', clip: task ?? '' };
  }, apiKey);

  const size = await page.evaluate(async url => {
    const image = new Image();
    image.src = url;
    await image.decode();
    return [image.naturalWidth, image.naturalHeight];
  }, picture);
  // 16:9 at a height of 1024 gives 1820.4, so 1820 wide.
  expect(size).toEqual([1820, 1024]);

  // Only the task's id and the key outlive the restart, and they must be enough to fetch the clip.
  await studio.restart();
  await page.getByLabel('搜索项目…').waitFor();
  const seconds = await page.evaluate(
    async ([task = '', key = '']) => {
      const models = await TavrelDeveloper?.models();
      const video = document.createElement('video');
      video.src = (await models?.pollResult(task, key)) ?? '';
      await new Promise((resolve, reject) => {
        video.onloadeddata = resolve;
        video.onerror = () => reject(new Error(video.error?.message));
      });
      return video.duration;
    },
    [clip, apiKey],
  );
  // With 0 digits the length may be off by less than half a second.
  expect(seconds).toBeCloseTo(3, 0);
});
