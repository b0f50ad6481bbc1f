/*
 * Runs the recorder in a real browser on a synthetic microphone. An oscillator's stream stands in
 * for getUserMedia, so the audio worklet, the WAV encoding and the decoding are real. The tests
 * cover the length limit, leaving before the device opens, and leaving in the middle of a
 * recording. Each also checks that the tracks have ended, through the shared list of streams,
 * which grows from test to test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { renderHook } from 'vitest-browser-react';
import { captureMicrophone } from './captureMicrophone';
import { useVoiceRecorder } from './useVoiceRecorder';

const streams: MediaStream[] = [];
afterEach(() => vi.restoreAllMocks());

/** A microphone that hums. `open` says when the system has opened it. */
function stubMicrophone(open: Promise<void> = Promise.resolve()) {
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockImplementation(async () => {
    const context = new AudioContext();
    const hum = new OscillatorNode(context, { frequency: 440 });
    const output = new MediaStreamAudioDestinationNode(context);
    hum.connect(output);
    hum.start();
    // Noted before the wait, so that areOff also sees a stream whose opening is still held back.
    streams.push(output.stream);
    await open;
    return output.stream;
  });
}
const areOff = () =>
  streams.every(stream => stream.getTracks().every(({ readyState }) => readyState === 'ended'));

test('a recording ends at its limit, holds the sound, and closes the microphone', async () => {
  stubMicrophone();
  // A page makes no sound, and hears none, before it is touched.
  await userEvent.click(document.body);
  const { signal } = new AbortController();
  const onFull = vi.fn();
  const capture = await captureMicrophone({ maxSeconds: 0.5, onFull, signal });
  // As on a busy page, which ends it late.
  await vi.waitFor(() => expect(onFull.mock.calls.length).toBeGreaterThan(2), 10_000);
  // The limit is 24,000 frames. Blocks of 4096 pass it at the sixth, so a third onFull means at
  // least eight blocks, 32,768 frames, which finish has to trim to exactly half a second.
  const recording = capture.finish();
  expect(recording?.duration).toBe(0.5);
  expect(areOff()).toBe(true);
  const sound = await new OfflineAudioContext(1, 1, 48_000).decodeAudioData(
    await (recording?.blob ?? new Blob()).arrayBuffer(),
  );
  expect(sound.duration).toBe(0.5);
  // The hum swings between -1 and 1; a silent file of the right length would fail here.
  expect(sound.getChannelData(0).some(sample => sample > 0.5)).toBe(true);
});

test('whoever leaves while the system opens the microphone leaves it off', async () => {
  // The Promise constructor runs its callback at once, so open is the real resolver before it is
  // called below.
  let open = () => {};
  stubMicrophone(new Promise(resolve => (open = resolve)));
  const leaving = new AbortController();
  const capturing = captureMicrophone({ maxSeconds: 60, onFull() {}, signal: leaving.signal });
  // Aborting comes before opening: the stream arrives when nobody wants it any more, and must
  // still be stopped.
  leaving.abort();
  open();
  await expect(capturing).rejects.toThrow();
  expect(areOff()).toBe(true);
});

test('what was recorded is handed over when the user leaves in the middle', async () => {
  stubMicrophone();
  await userEvent.click(document.body);
  const onRecorded = vi.fn();
  const { result, unmount } = await renderHook(() => useVoiceRecorder(onRecorded));
  result.current.start();
  await vi.waitFor(() => expect(result.current.elapsed).toBeGreaterThan(0.3), 10_000);
  // Unmounting alone has to end the session; neither stop nor cancel is called.
  await unmount();
  expect(onRecorded).toHaveBeenCalledOnce();
  expect(areOff()).toBe(true);
});
