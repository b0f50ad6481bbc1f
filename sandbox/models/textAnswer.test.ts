import { afterAll, expect, test } from 'vitest';
import { startSandbox } from '../server';
import { practiceKey } from '../site/state';

const sandbox = await startSandbox();
afterAll(() => sandbox.stop());

const user = (content: unknown) => [{ role: 'user', content }];
const gemini = 'v1beta/models/gemini-3';
/** Its thoughts take nearly all of it. */
const thinkingLimit = 500;

/** Each protocol's request for at most 20 tokens, and how it says that there was more to say. */
const protocols: [path: string, body: object, streamed: object, cutOff: string][] = [
  [
    'v1/chat/completions',
    { model: 'm', max_tokens: 20, messages: user('你好') },
    { stream: true },
    '"finish_reason":"length"',
  ],
  [
    'v1/messages',
    { model: 'm', max_tokens: 20, messages: user('你好'), stream: false },
    { stream: true },
    '"stop_reason":"max_tokens"',
  ],
  [
    'v1/responses',
    { model: 'm', max_output_tokens: 20, input: user('你好'), stream: false },
    { stream: true },
    '"reason":"max_output_tokens"',
  ],
  [
    `${gemini}:generateContent?key=${practiceKey}`,
    {
      contents: [{ role: 'user', parts: [{ text: '你好' }] }],
      generationConfig: { temperature: 0, topP: 1, maxOutputTokens: thinkingLimit },
    },
    {},
    '"finishReason":"MAX_TOKENS"',
  ],
];

async function ask(path: string, body: object) {
  const headers = { authorization: `Bearer ${practiceKey}`, 'anthropic-version': '2023-06-01' };
  return (
    await fetch(`${sandbox.address}/${path}`, { method: 'POST', headers, body: JSON.stringify(body) })
  ).text();
}

test.each(protocols)(
  '%s ends at the token limit and says so, whole or streamed',
  async (path, body, stream, cutOff) => {
    expect(await ask(path, body)).toContain(cutOff);
    const streamed = path.replace(':generateContent?', ':streamGenerateContent?alt=sse&');
    expect(await ask(streamed, { ...body, ...stream })).toContain(cutOff);
    const fault = { kind: 'says', path: `/${path.split('?')[0]}`, text: '照这样说', times: 1 };
    await fetch(`${sandbox.address}/_sandbox/faults`, { method: 'POST', body: JSON.stringify(fault) });
    const said = await ask(path, body);
    expect(said).toContain('照这样说');
    expect(said).not.toContain(cutOff);
  },
);
