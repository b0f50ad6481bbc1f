import { expect, test, vi } from 'vitest';
import { order } from '../../../tests/builders/paidOrder';
import { findQuietestPoint, splitSamples } from './splitAudio';
import { type TranscribeRequest, transcribeAudio } from './transcribeAudio';

test('long speech is cut in a pause, and silence is not sent', () => {
  const rate = 1000;
  const samples = new Float32Array(400 * rate).fill(0.5, 0, 130 * rate).fill(0.5, 131 * rate, 200 * rate);
  expect(splitSamples(samples, rate)).toMatchObject([
    { offsetSec: 0, durationSec: 130.85 },
    { offsetSec: 130.85, durationSec: 139.85 },
  ]);
  expect(findQuietestPoint(new Float32Array(200), rate)).toBe(150);
});

const heard = () =>
  Response.json({ duration: 3661.5, segments: [{ text: ' 你好', start: 0.5, end: 3661.25 }] });
const status = (status: number, body = '') => new Response(body, { status, statusText: 'Refused' });

/** The service answers these in turn. */
function transcribe(answers: (Response | Error)[], more: Partial<TranscribeRequest> = {}) {
  const fetchImpl = vi.fn<typeof fetch>(async () => {
    const answer = answers.shift();
    if (answer instanceof Response) return answer;
    throw answer;
  });
  const audio = new Blob(['x'], { type: 'audio/mpeg' });
  const request = {
    baseUrl: 'https://gateway.test/',
    apiKey: 'k',
    order,
    audio,
    sourceUrl: 'https://a.test/voice.bin?v=1.2',
  };
  return { fetchImpl, result: transcribeAudio({ ...request, fetchImpl, retryDelayMs: 0, ...more }) };
}

test.each([
  ['too many requests', status(429)],
  ['a refused connection', new Error('ECONNREFUSED')],
])('after %s the file is sent again', async (_, first) => {
  const { result, fetchImpl } = transcribe([first, heard()]);
  expect(await result).toEqual({
    srt: '1\n00:00:00,500 --> 01:01:01,250\n你好\n\n',
    segments: [{ text: '你好', start: 0.5, end: 3661.25 }],
    sourceDurationSec: 3661.5,
  });
  const [url, { body } = {}] = fetchImpl.mock.lastCall ?? [];
  expect(url).toBe('https://gateway.test/v1/audio/transcriptions');
  expect((body as FormData).get('file')).toMatchObject({ name: 'voice.mp3' });
});

test.each([
  [status(400, '{"error":{"message":"bad\\n file"}}'), /^字幕识别失败: 400 bad file$/],
  [status(403, '<html>no</html>'), /^字幕识别失败: 403 Refused$/],
  [status(504), /^提交结果未知.*字幕识别超时了/],
  [new Error('ECONNRESET'), /^提交结果未知/],
  [new Response('nonsense'), /^提交结果未知/],
  [Response.json({ segments: [{ text: ' ', start: 0, end: 1 }] }), /^没有识别到人声/],
  [Response.json({ text: '' }), /^没有识别到人声/],
])('what was refused, or may have been paid for, is sent once (%#)', async (answer, message) => {
  const { result, fetchImpl } = transcribe([answer, heard()]);
  await expect(result).rejects.toThrow(message);
  expect(fetchImpl).toHaveBeenCalledOnce();
});

test('cancelling ends the request, and the wait for the next', async () => {
  const run = new AbortController();
  const { result, fetchImpl } = transcribe([status(429), heard()], { signal: run.signal, retryDelayMs: 1e6 });
  await vi.waitFor(() => expect(fetchImpl).toHaveBeenCalled());
  run.abort();
  await expect(result).rejects.toThrow('已取消');
  expect(fetchImpl.mock.calls.map(([, init]) => init?.signal?.aborted)).toEqual([true]);
});
