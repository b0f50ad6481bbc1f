/*
 * Checks both speech clients against a local WebSocket server that plays a script. The server
 * sends all its frames as soon as a client connects, without waiting for requests, and then hangs
 * up, so each test decides what the client hears and where the talk breaks off. What it receives
 * matters only to the test of long scripts, which collects the pieces of text in `heard`.
 */
import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { WebSocketServer } from 'ws';
import { synthesizeCosyVoice } from './cosyVoice';
import { synthesizeRealtime } from './realtimeSpeech';

const request = { model: 'm', apiKey: 'k', voice: 'v', text: '你好' };

/** A service that says all this at once, and hangs up. Answers its address. */
async function serviceSaying(frames: (object | string)[], heard: string[] = []): Promise<string> {
  // Port 0 lets the system pick a free one; the number can be read only once the server is
  // listening.
  const server = new WebSocketServer({ host: '127.0.0.1', port: 0 });
  onTestFinished(() => server.close());
  server.on('connection', socket => {
    socket.on('message', data => {
      const { header, payload } = JSON.parse(String(data));
      if (header?.action === 'continue-task') heard.push(payload.input.text);
    });
    for (const frame of frames) {
      // A buffer goes out as a binary frame and a string as it stands, so a test can send sound or
      // text that isn't JSON.
      socket.send(Buffer.isBuffer(frame) || typeof frame === 'string' ? frame : JSON.stringify(frame));
    }
    // 1011 is the code for a server error; it turns up again in the messages expected below.
    socket.close(1011);
  });
  await once(server, 'listening');
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

/**
 * Silence of an exact length, since only the number of bytes matters to the check.
 */
const piece = (bytes: number) => ({
  type: 'response.audio.delta',
  delta: Buffer.alloc(bytes).toString('base64'),
});
const finished = { type: 'session.finished' };

// The second row has plenty of sound but no final event, so it still fails. The third is one byte
// short of the limit. In the last, the text that isn't JSON is passed over, and the error stands
// although sound and a proper end follow it.
test.each([
  [[], 'Connection closed without audio data (code: 1011)'],
  [[piece(9600), piece(9600)], '连接在音频传输完成前关闭（已收 2 段，code: 1011）'],
  [[piece(9599), finished], '合成音频异常（近似空），请重试'],
  [['no event', { type: 'error', error: { message: 'quota' } }, piece(9600), finished], 'quota'],
])('speech that is cut off, nearly empty or refused is a failure (%#)', async (frames, error) => {
  expect(await synthesizeRealtime(await serviceSaying(frames), request)).toEqual({ success: false, error });
});

test('sound that looks like an event is still sound', async () => {
  // These bytes read as a failure event if taken for text. As they arrive in a binary frame, they
  // must end up in the audio unchanged.
  const sound = Buffer.from('{"header":{"event":"task-failed"}}');
  const address = await serviceSaying([sound, { header: { event: 'task-finished' } }]);
  expect(await synthesizeCosyVoice(address, { ...request, format: 'pcm' })).toMatchObject({
    audioUrl: `data:audio/pcm;base64,${sound.toString('base64')}`,
  });
});

test('speech that is lost once the service has its text may have been paid', async () => {
  // The server hangs up right after the event that makes the client send its text, so nobody can
  // tell whether the work was done.
  const started = await serviceSaying([{ header: { event: 'task-started' } }]);
  expect(await synthesizeCosyVoice(started, request)).toMatchObject({ success: false, outcomeUnknown: true });
  const updated = await serviceSaying([{ type: 'session.updated' }]);
  expect(await synthesizeRealtime(updated, request)).toMatchObject({ success: false, outcomeUnknown: true });
  const error = expect.stringContaining('ECONNREFUSED');
  // Here the connection is never made. `toEqual` would fail on an extra `outcomeUnknown: true`, so
  // this also shows that the flag is absent when no text was sent.
  expect(await synthesizeRealtime('http://127.0.0.1:9', request)).toEqual({ success: false, error });
});

test('a long script goes in several pieces of one task; markup goes whole', async () => {
  const heard: string[] = [];
  const address = await serviceSaying([{ header: { event: 'task-started' } }], heard);
  // 8 characters 1500 times make 12,000, too long for one piece.
  const text = '海边的猫在等信。'.repeat(1500);
  await synthesizeCosyVoice(address, { ...request, text });
  expect(heard.length).toBe(2);
  // Joined again, the pieces give the exact text, so nothing is lost or doubled at the cut.
  expect(heard.join('')).toBe(text);
  // Emptied in place, because the server keeps adding to this same array.
  heard.length = 0;
  await synthesizeCosyVoice(address, { ...request, text, enableSsml: true });
  expect(heard).toEqual([text]);
});
