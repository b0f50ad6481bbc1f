/** Only a real browser shows this: it repeats requests and follows redirects by itself. */
import type { RequestFault } from '@sandbox/faults';
import { modelRun } from '@tests/builders/modelRuns';
import { expect, test } from 'vitest';
import { getModelProviderIds, MODEL_CONFIGS } from '@/models/definitions/modelConfigs';
import { mayBeCharged } from '@/models/transport/failure';
import type { PaidOrder } from '@/models/transport/paidOrder';
import { getVideoAdapter } from '@/models/video/registry';
import { freePort } from './freePort';
import { clearFaults, sandboxRequests, setFault } from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
await studio.page.getByLabel('搜索项目…').waitFor();
const apiKey = 'sk-practice-0123456789abcdef';

type Call =
  | 'startTavrelVideoTask'
  | 'generateImage'
  | 'startGptImageBatchTask'
  | 'chatCompletion'
  | 'callGeminiNative'
  | 'streamTextCompletion';
type Wish = [name: string, Call, request: object];

/** Every model that works from words alone, on each gateway that serves it. */
const mediaWishes = Object.values(MODEL_CONFIGS).flatMap(config => {
  const type = config.capabilities?.find(one => one === 'TXT2IMG' || one === 'TXT2VID');
  const isVideo = config.mode === 'VIDEO';
  if (!type || (isVideo && !getVideoAdapter(config.id))) return [];
  const imageCall = config.fixedImageCount ? 'startGptImageBatchTask' : 'generateImage';
  return getModelProviderIds(config)
    .filter(provider => provider !== 'volcengine')
    .map(
      (provider): Wish => [
        `${config.id} on ${provider}`,
        isVideo ? 'startTavrelVideoTask' : imageCall,
        modelRun(config, type, 0, provider),
      ],
    );
});
const messages = [{ role: 'user', content: '你好' }];
const wishes: Wish[] = [
  ...mediaWishes,
  ['a text', 'chatCompletion', { model: 'deepseek-v3.2', messages }],
  ['a Gemini text', 'callGeminiNative', { model: 'gemini-3-flash-preview', messages }],
  ['a streamed text', 'streamTextCompletion', { model: 'glm-4.7', messages }],
];

/** The message of its failure; nothing when it succeeds. */
const send = ([, call, request]: Wish) =>
  studio.page.evaluate(
    async ({ call, wish: written }) => {
      const wish = { ...written, order: { leaves: async () => {} } as PaidOrder };
      const models = await TavrelDeveloper?.models();
      const { signal } = new AbortController();
      const answer =
        call === 'streamTextCompletion'
          ? new Promise((resolve, reject) => {
              models?.[call](wish.messages, wish, signal, () => {}, resolve, reject);
            })
          : models?.[call](wish as never);
      return answer?.then(
        () => undefined,
        error => String(error.message),
      );
    },
    {
      call,
      wish: { ...request, apiKey, order: undefined } as object as {
        apiKey: string;
        model: string;
        messages: never[];
      },
    },
  );

/** Where the page asks for its account and its switches, whenever it likes. */
const except = '/api/';

const submissions = async () =>
  (await sandboxRequests(studio)).filter(({ method, path }) => method === 'POST' && !path.startsWith(except));

const nowhere = `http://127.0.0.1:${await freePort()}/`;
const redirect = (status: number, location: string) =>
  ({ kind: 'status-after-accept', status, headers: { location } }) as const;

test.each<[string, Omit<RequestFault, 'path'>, accepted: number]>([
  ['cut during the upload', { kind: 'drop-in-upload' }, 0],
  ['closed after acceptance', { kind: 'drop-after-accept' }, 1],
  ['reset after acceptance', { kind: 'reset-after-accept' }, 1],
  ['cut inside the headers', { kind: 'drop-in-headers' }, 1],
  ['cut inside the body', { kind: 'drop-in-body' }, 1],
  ['answered with 504', { kind: 'status-after-accept', status: 504 }, 1],
  ['answered with 408', { kind: 'status-after-accept', status: 408 }, 1],
  ['sent on to a dead address', redirect(303, nowhere), 1],
  ['sent anew to a dead address', redirect(307, nowhere), 1],
  ['sent on to a page that is missing', redirect(303, '/missing'), 1],
])('no wish is paid twice, or taken for a success, when its request is %s', async (_, fault, accepted) => {
  for (const wish of wishes) {
    const [name] = wish;
    const before = (await submissions()).length;
    await clearFaults(studio);
    // A question about an earlier task may come in between, and must not meet the fault.
    await setFault(studio, { ...fault, method: 'POST', path: '/', except, times: 1 });
    const failure = await send(wish);
    const sent = (await submissions()).length - before;
    if (mediaWishes.includes(wish)) {
      expect.soft(sent, name).toBe(accepted);
      expect.soft(mayBeCharged(failure), `${name}: ${failure}`).toBe(true);
    } else {
      // A text costs next to nothing: it is asked for once more, and then comes.
      expect.soft(sent, name).toBe(failure === undefined ? accepted + 1 : accepted);
    }
  }
});
