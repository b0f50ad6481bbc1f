/*
 * Tests text requests from the public functions down to the stream reader. Most cases run against
 * fake gateways that can be told to fail in a given way; the silent ones replace `fetch` and move
 * fake timers instead. The `stream` helper turns the callbacks of `streamTextCompletion` into one
 * result, so that streamed and whole answers can be compared. The gateways are shared, so a fault
 * set by one test has to be used up by its own requests.
 */
import { startGateways } from '@tests/builders/gateways';
import { order } from '@tests/builders/paidOrder';
import { describe, expect, it, vi } from 'vitest';
import { addLogSink } from '@/common/log';
import { trackEvent } from '@/platform/telemetry/trackEvent';
import { mayBeCharged } from '../transport/failure';
import { readSseText } from './eventStream';
import { extractAnthropicDelta } from './protocols/anthropic';
import { extractChatDelta } from './protocols/chat';
import { extractGeminiText } from './protocols/gemini';
import { requestTextCompletion } from './requestTextCompletion';
import { streamTextCompletion } from './streamTextCompletion';

// Without a factory, vitest replaces the exports with mocks that do nothing. The last test gives
// `trackEvent` an implementation to collect the events.
vi.mock('@/platform/telemetry/trackEvent');

const gateways = startGateways();
const options = (model: string) => ({
  apiKey: gateways.key,
  apiEndpoint: gateways.address,
  order,
  model,
  systemPrompt: '简短回答',
});
const pixel = 'data:image/png;base64,iVBORw0KGgo=';
/**
 * Holds what a streamed chat must strip: the assistant's turn is sent as "先答一句" and the system
 * notice not at all. The last message stands alone where a whole answer is asked for.
 */
const thread = [
  { role: 'user', content: '先问一句' },
  { role: 'assistant', content: '<think>嗯</think><think>好</think>先答一句' },
  { role: 'system', content: '❌ 上一次失败了' },
  {
    role: 'user',
    content: '这是什么？',
    attachments: [{ type: 'image', url: pixel, name: 'a.png', fileType: 'image' }],
  },
] as const;

/** What a caller hears of a streamed answer. */
async function stream(model: string, signal?: AbortSignal, onPiece = () => {}) {
  const pieces: string[] = [];
  // Both callbacks write to the same list, so its length of 1 proves that exactly one of them was
  // called, once. That is also why `end` is typed as text and error together.
  const ends: unknown[] = [];
  await streamTextCompletion(
    thread as never,
    options(model),
    signal,
    piece => {
      pieces.push(piece);
      onPiece();
    },
    text => ends.push(text),
    error => ends.push(error),
  );
  expect(ends).toHaveLength(1);
  return { pieces, end: ends[0] as string & Error };
}

/** The catalogue's own models, and one that it judges by its name. */
const models = ['gemini-3-flash-preview', 'claude-opus-4-6', 'parlo-grok-4.2', 'gpt-5.4'];

describe('every protocol', () => {
  it.each(models)('streams its text piece by piece, and gives it whole: %s', async model => {
    const { pieces, end } = await stream(model);
    expect(pieces.length).toBeGreaterThan(20);
    expect(pieces.join('')).toBe(end);
    // The answer must mention the one attachment and quote the question, which shows that both
    // reached the gateway.
    expect(end).toMatch(/并看了 1 个附件[\s\S]*> 这是什么？[\s\S]*😀$/);
    const whole = await requestTextCompletion(thread.slice(-1) as never, options(model));
    // Compares only the ending, so the streamed text may have something ahead of the answer.
    expect(end.endsWith(whole)).toBe(true);
  });

  it.each(models)('stops when the user says so, and keeps what has arrived: %s', async model => {
    const stop = new AbortController();
    // The abort comes from inside the first `onPiece`, after that piece is stored. An undisturbed
    // answer has more than 20 pieces, so fewer than 20 shows that reading stopped early.
    const { pieces, end } = await stream(model, stop.signal, () => stop.abort());
    expect(end).toBe(pieces.join(''));
    expect(pieces.length).toBeLessThan(20);
  });

  it.each(models)('fails with the gateway’s words and never with the key: %s', async model => {
    const lines: string[] = [];
    const stopLog = addLogSink((_, __, line) => lines.push(line));
    const texts: string[] = [];
    const faults = [
      { kind: 'status', status: 401, body: { error: { message: `bad key ${gateways.key}` } } },
      { kind: 'status', status: 200, body: { error: { message: `no stream for ${gateways.key}` } } },
      // A question whose answer was lost is asked once more.
      { kind: 'drop-before-answer', times: 4 },
      { kind: 'drop-in-body', times: 4 },
      { kind: 'nonsense', times: 4 },
    ] as const;
    for (const fault of faults) {
      // The spread comes last, so a fault's own `times` replaces the 2. A refusal needs one
      // failure for each of the two requests; a lost answer is asked for twice by each, which
      // makes 4.
      await gateways.fail({ path: '/v1', times: 2, ...fault });
      texts.push((await stream(model)).end.message);
      await requestTextCompletion([{ role: 'user', content: '?' }], options(model)).catch(error =>
        texts.push(error.message),
      );
    }
    stopLog();
    // Five faults give ten texts, streamed ones at even places and whole ones at odd. The two
    // refusals fill places 0 to 3, hence the `index >= 4` below.
    expect(texts).toHaveLength(2 * faults.length);
    // Whoever was refused hasn't paid; a lost answer may stand on the bill.
    expect(texts.map(mayBeCharged)).toEqual(texts.map((_, index) => index >= 4));
    expect(texts[0]).toMatch(/ API 请求失败: 401 - .*bad key/);
    expect(texts[2]).toMatch(/^API 返回非流式响应：no stream/);
    expect(texts[4]).toContain('请求失败：');
    // The key was planted in the bodies of the first two faults, so it has to be removed from the
    // messages as well as from the log lines.
    expect([...texts, ...lines].join()).not.toContain(gateways.key);
  });
});

describe('a stream', () => {
  /** Cut after every byte: inside characters, and between CR and LF. */
  const response = (text: string) =>
    new Response(
      new ReadableStream({
        start(controller) {
          // "😀" takes four bytes in UTF-8 and so arrives in four chunks, none of which can be
          // decoded alone.
          for (const byte of new TextEncoder().encode(text)) controller.enqueue(Uint8Array.of(byte));
          controller.close();
        },
      }),
    );
  const chat = (delta: object) => JSON.stringify({ choices: [{ delta }] });

  it.each([
    ['with LF', '\n\n'],
    ['with CRLF', '\r\n\r\n'],
    ['without blank lines', '\n'],
  ])('is read %s, its unfinished end included', async (_, end) => {
    const events = [': ping', `data: ${chat({ reasoning_content: '想', content: '你' })}`, 'data: {oops'];
    // The last event has no space after `data:` and no line end behind it, so it is read only if
    // the reader handles what remains when the stream closes.
    const text = [...events, '', `data:${chat({ text: '好😀' })}`].join(end);
    const onUpdate = vi.fn();
    expect(await readSseText(response(text), extractChatDelta, onUpdate)).toBe('<think>想</think>你好😀');
    // The comment and the broken JSON cause no update, so the last event's is the second: the
    // whole text first, then the new piece.
    expect(onUpdate.mock.calls[1]).toEqual(['<think>想</think>你好😀', '好😀']);
  });

  it('takes data over several lines, and ends with [DONE]', async () => {
    // The indent of 1 spreads the JSON over several lines, and each gets its own `data: ` prefix
    // below.
    const event = JSON.stringify({ candidates: [{ content: { parts: [{ text: '图' }] } }] }, null, 1);
    const lines = event.replaceAll(/^/gm, 'data: ');
    // The same event follows `[DONE]` again; reading past the mark would give "图图".
    const text = `${lines}\n\ndata: [DONE]\n\n${lines}\n\n`;
    expect(await readSseText(response(text), extractGeminiText)).toBe('图');
  });

  it.each([
    [{ error: { message: 'quota' } }, 'API 错误: quota'],
    [{ error: 'busy' }, 'API 错误: busy'],
    [{ type: 'error', message: 'overloaded' }, 'API 错误: overloaded'],
    [{ type: 'response.failed', response: { error: { message: 'cut' } } }, 'API 错误: cut'],
  ])('fails with the error that it brings: %j', async (event, message) => {
    // A good piece comes first, so the error must reject the call even when text has already
    // arrived.
    const delta = { type: 'content_block_delta', delta: { type: 'text_delta', text: '一' } };
    const text = `data: ${JSON.stringify(delta)}\n\ndata: ${JSON.stringify(event)}\n\n`;
    await expect(readSseText(response(text), extractAnthropicDelta)).rejects.toThrow(message);
  });

  it('ends with the text so far once the upstream has gone silent', async () => {
    // Only these two timers are faked; the rest of the clock stays real.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const silent = new ReadableStream({
      // The controller is never closed, so the read after this chunk waits without end.
      start: controller => controller.enqueue(new TextEncoder().encode(`data: ${chat({ content: '半' })}\n`)),
    });
    const fetched = vi.spyOn(globalThis, 'fetch').mockResolvedValue(new Response(silent));
    const answer = stream('gpt-5.4');
    // Moves just past three minutes of silence. `streamTextCompletion` takes a stall after some
    // text as done, so `end` is the text and not an error.
    await vi.advanceTimersByTimeAsync(180_001);
    expect((await answer).end).toBe('半');
    fetched.mockRestore();
    vi.useRealTimers();
  });
});

it('a service that never says a word fails, and leaves the doubt about the charge', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const silent = vi.spyOn(globalThis, 'fetch').mockImplementation(
    (_, init) =>
      new Promise((_resolve, reject) => {
        // This promise settles only through the signal. The test passes none of its own, so the
        // abort has to come from the code under test.
        init?.signal?.addEventListener('abort', () => reject(init.signal?.reason));
      }),
  );
  // The `catch` is attached before the clock moves, so the rejection has a handler by then and
  // becomes a plain value to examine.
  const answer = requestTextCompletion([{ role: 'user', content: '?' }], options('gpt-5.4')).catch(
    error => error,
  );
  await vi.advanceTimersByTimeAsync(15 * 60_000);
  expect(mayBeCharged(await answer)).toBe(true);
  silent.mockRestore();
  vi.useRealTimers();
});

it.each([
  ['gpt-5.4-mini', {}],
  ['kimi-k2.5', {}],
  // Its thoughts count within the limit.
  ['gemini-3-flash-preview', { maxTokens: 300 }],
  ['deepseek-v3.2', { maxTokens: 300 }],
])('a short job gets its whole answer: %s', async (model, more) => {
  const question = [{ role: 'user', content: '你好' }] as const;
  const answer = requestTextCompletion(question, { ...options(model), temperature: 0.4, ...more });
  // The gateway's answer closes with this character, so an answer cut short would fail the match.
  expect(await answer).toMatch(/😀$/);
});

it('half an answer is none, and a chat says that its answer has broken off', async () => {
  await gateways.fail({ path: '/v1', kind: 'says', text: '字'.repeat(20_000) });
  const question = [{ role: 'user', content: '你好' }] as const;
  // The same long answer has two outcomes: a whole request rejects it as unfinished, while the
  // chat below keeps the text and passes `true` as `hasBrokenOff`.
  await expect(requestTextCompletion(question, options('glm-4.7'))).rejects.toThrow('没有写完');
  const onDone = vi.fn();
  await streamTextCompletion(
    question as never,
    options('glm-4.7'),
    undefined,
    () => {},
    onDone,
    error => expect.unreachable(error.message),
  );
  expect(onDone).toHaveBeenCalledWith(expect.stringMatching(/^字+$/), true);
});

it('a question whose answer was lost is asked once more, and one that was refused is not', async () => {
  const question = [{ role: 'user', content: '你好' }] as const;
  await gateways.fail({ path: '/v1', kind: 'drop-after-accept', times: 1 });
  expect(await requestTextCompletion(question, options('glm-4.7'))).toMatch(/😀$/);
  // With `times: 1` a second try would get through, so the rejection itself proves that a refusal
  // isn't repeated.
  await gateways.fail({ path: '/v1', kind: 'status', status: 400, times: 1 });
  await expect(requestTextCompletion(question, options('glm-4.7'))).rejects.toMatchObject({ status: 400 });
});

it('counts each call once, with what became of it', async () => {
  const events: Record<string, unknown>[] = [];
  vi.mocked(trackEvent).mockImplementation((name, fields) => events.push({ name, ...fields }));
  const ask = (signal?: AbortSignal, featureKey?: string | null) =>
    requestTextCompletion([{ role: 'user', content: '?' }], { ...options('gpt-5.4'), featureKey }, signal);
  // A null key sends no events at all, whereas the calls below that leave it undefined are counted
  // under "assistant.chat".
  await ask(undefined, null);
  expect(events).toEqual([]);
  await ask(undefined, 'tool.prompt-reverse');
  await gateways.fail({ path: '/v1', kind: 'hang', times: 1 });
  // The signal's reason is a "TimeoutError", which `describeFailure` reports as TIMEOUT and not as
  // the user's stop.
  await expect(ask(AbortSignal.timeout(20))).rejects.toMatchObject({ name: 'TimeoutError' });
  await gateways.fail({ path: '/v1', kind: 'status', status: 429, times: 1 });
  await expect(ask()).rejects.toMatchObject({ status: 429 });
  // A task's start and settle share one id, so the three counted calls leave three ids.
  const uids = new Set(events.map(event => event.task_uid));
  expect(uids.size).toBe(3);
  expect(events.filter(({ name }) => name === 'task.settle')).toMatchObject([
    { status: 'success', feature_key: 'tool.prompt-reverse', value: expect.any(Number) },
    { status: 'failed', error_code: 'TIMEOUT', error_class: 'TIMEOUT', feature_key: 'assistant.chat' },
    { status: 'failed', error_code: 'REQUEST_ERROR', error_class: 'RATE_LIMIT' },
  ]);
});
