/*
 * Tests the parts of the film analysis that need no browser: reading the media program's
 * description, planning the sheets, and judging sound from WAV bytes. Frames are bare records
 * without pictures, since planning uses only their times and sizes. Sounds are computed as sine
 * waves whose loudness follows a function, so the expected levels, spans and tempo can be worked
 * out by hand.
 */
import { expect, test } from 'vitest';
import { toPcm16, wavFile } from '@/common/wav';
import { parseProbe } from './parseProbe';
import { motionLayout, planSheets, planWindowSheet } from './sheets/planSheets';
import { measureWavSignal } from './wavSignal';

const frames = (count: number, width = 1280, height = 720) =>
  Array.from({ length: count }, (_, index) => ({ index, tsMs: index * 750, dataUrl: '', width, height }));

// Expected are length, shown width, shown height, rotation and codec. A quarter turn in either
// direction swaps the sides. Pixels of 64:45 stretch 720 to 720 × 64 / 45 = 1024, and the
// hexadecimal code in that line mustn't be taken for a size.
test.each([
  ['Video: h264 (High), yuv420p, 1920x1080 [SAR 1:1 DAR 16:9], 25 fps', [62_500, 1920, 1080, 0, 'h264']],
  ['Video: hevc, yuv420p, 1920x1080\n rotate          : 90', [62_500, 1080, 1920, 90, 'hevc']],
  ['Video: hevc, 1920x1080\n displaymatrix: rotation of -90.00 degrees', [62_500, 1080, 1920, -90, 'hevc']],
  ['Video: dvvideo (dvsd / 0x64737664), 720x576 [SAR 64:45 DAR 16:9]', [62_500, 1024, 576, 0, 'dvvideo']],
])('reads a film’s length and shown size from “%s”', (stream, expected) => {
  const text = `Duration: 00:01:02.50, start: 0\n Stream #0:0: ${stream}\n`;
  const { durationMs, width, height, rotation, videoCodec, hasAudio } = parseProbe(text);
  expect([durationMs, width, height, rotation, videoCodec]).toEqual(expected);
  expect([hasAudio, parseProbe(`${text}Stream #0:1: Audio: aac (LC), 48000 Hz`).audioCodec]).toEqual([
    false,
    'aac',
  ]);
  // An unnamed length is no error here but 0, which lets the caller measure it another way; a
  // missing video stream does throw.
  expect(parseProbe(`Duration: N/A\n${stream}`).durationMs).toBe(0);
  expect(() => parseProbe('Duration: 00:01:02.50')).toThrow('无法读取视频的时长或画面尺寸。');
});

test('frames are numbered through all sheets, and cells take their shape', () => {
  // Two rows hold eight frames, so the ninth opens the second sheet as its cell 1 while its frame
  // number runs on. Its time is 8 × 750 = 6000 ms.
  const { sheets, manifest } = planSheets(frames(9), { ...motionLayout, rowsPerSheet: 2 });
  expect(sheets.map(({ rows }) => rows)).toEqual([2, 1]);
  expect(manifest[8]).toEqual({
    sheet_number: 2,
    cell: 1,
    frame_number: 9,
    sequence_order: 9,
    timestamp_ms: 6000,
    attached_image_number: 2,
  });
  expect(sheets[1]?.cells[0]?.label).toBe('F09  6.00s');
  expect(planSheets([], motionLayout)).toMatchObject({ sheets: [], manifest: [] });

  // The limit of 4 leaves out one of the five frames. Two columns of 320 give a width of 640, and
  // two rows of 208 a height of 416.
  const five = planWindowSheet(frames(5), 4);
  expect([five.rows, five.cells.length, five.width, five.height]).toEqual([2, 4, 640, 416]);
  const cellOf = (width: number, height: number) => {
    const { cellWidth, imageHeight, columns } = planWindowSheet(frames(1, width, height), 4);
    return [cellWidth, imageHeight, columns];
  };
  // Only the clearly upright picture gets an upright cell; ratios of 0.85 and 1.3 both count as
  // square.
  expect([cellOf(720, 1280), cellOf(850, 1000), cellOf(1300, 1000)]).toEqual([
    [180, 320, 1],
    [240, 240, 1],
    [240, 240, 1],
  ]);
  // Unlike planSheets, which answers an empty list with an empty plan, a window needs at least one
  // frame.
  expect(() => planWindowSheet([], 4)).toThrow('分析时间段没有可用关键帧。');
});

const rate = 16_000;
/** `loudness` of each second. */
async function wav(seconds: number, loudness: (second: number) => number) {
  // The loudness function gets fractions of a second, which is what allows beats shorter than a
  // second.
  const samples = Float32Array.from({ length: seconds * rate }, (_, at) => {
    return Math.sin((at / rate) * 2 * Math.PI * 440) * loudness(at / rate);
  });
  return new Uint8Array(await wavFile([toPcm16(samples)], rate).arrayBuffer());
}

test('music is told from speech and silence by where the sound is loud', async () => {
  const steady = await wav(10, () => 0.5);
  const speech = (...spans: [number, number][]) => spans.map(([start_ms, end_ms]) => ({ start_ms, end_ms }));
  const judge = (bytes: Uint8Array, spoken: object[] = []) => {
    const { music_status, music_confidence } = measureWavSignal(bytes, spoken);
    return [music_status, music_confidence];
  };
  // An amplitude of 0.5 peaks at about -6 dB, and the mean level of a sine lies 3 dB lower, at -9.
  expect(measureWavSignal(steady, [])).toMatchObject({
    music_status: 'present',
    music_confidence: 0.98,
    duration_ms: 10_000,
    energy: '高',
    longest_non_speech_active_ms: 10_000,
    rms_dbfs: -9,
    peak_dbfs: -6,
  });
  // Speech covers all but the last 600 ms of the loud sound, too little to decide on music.
  expect(judge(steady, speech([0, 9400]))).toEqual(['uncertain', 0.2]);
  // The sound is loud only where somebody speaks, and silent afterwards.
  expect(judge(await wav(10, second => (second < 4 ? 0.5 : 0)), speech([0, 4000]))).toEqual(['absent', 1]);
  // A burst every half second makes two beats a second, so 120 a minute.
  const beat = measureWavSignal(await wav(10, second => (second % 0.5 < 0.1 ? 0.9 : 0.1)), []);
  expect([beat.music_status, beat.tempo_bpm]).toEqual(['present', 120]);

  const wide = steady.slice();
  // Byte 34 of a WAV header holds the bits per sample. The copy keeps the shared sound as it was.
  wide[34] = 24;
  // The other two are a bare header without samples and no bytes at all; each gives a result and
  // doesn't throw.
  for (const unreadable of [wide, steady.subarray(0, 44), new Uint8Array()])
    expect(measureWavSignal(unreadable, [])).toMatchObject({ energy: '无法测量', music_status: 'absent' });
  const stereo = steady.slice();
  stereo[22] = 2;
  // With two channels in the header the same samples are read in pairs, which halves the 10
  // seconds.
  expect(measureWavSignal(stereo, []).duration_ms).toBe(5000);
});
