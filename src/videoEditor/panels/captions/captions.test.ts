import { seededRandom } from '@tests/builders/seededRandom';
import { expect, test } from 'vitest';
import { chunkSegmentsToCaptions } from './chunkSegments';
import { importSubtitleFile } from './files/importSubtitleFile';
import type { Caption } from './records';
import { wrapCaptionText } from './wrapCaptionText';

const briefly = (captions: Caption[]) =>
  captions.map(({ text, startTime, duration }) => `${startTime}+${duration} ${text}`);
const read = (name: string, text: string) =>
  importSubtitleFile({ file: new File([text], name), totalDurationSeconds: 10 });

const ass = `[Script Info]
PlayResY: 288
[V4+ Styles]
Format: Name, Fontsize, PrimaryColour, BackColour, BorderStyle, Alignment
Style: Default,48,&H000000FF,&H80000000,3,9
[Events]
Format: Start, End, Style, Text
Dialogue: 0:00:01.50,0:00:03.00,Gone,{\\b1}a, b\\Nc
Dialogue: 0:00:04.00,0:00:04.00,Default,d
Comment: 0:00:05.00,0:00:06.00,Default,e`;

test.each([
  [
    'a.srt',
    '1\r\n00:00:01,000 --> 00:00:02,500\r\n甲\r\n乙\r\n \r\n2\r\n\r\n00:00:03,000 --> 00:00:04,000\r\n丙',
    ['1+1.5 甲\n乙', '3+1 丙'],
    1,
  ],
  [
    'tags.srt',
    '1\n0:00:01 --> 0:00:02\n<i>你好</i>\n{\\an8}<font color="#ff0">3 < 5 {a}</font>\n\n2\n0:00:03 --> 0:00:04\n<b class="x"></b>',
    ['1+1 你好\n3 < 5 {a}'],
    1,
  ],
  ['a.lrc', '[ar:x]\n[00:00.5][00:09.00]Hi\n[00:03.500]\n?\n[offset:1000]', ['0+2.5 Hi', '8+2 Hi'], 1],
  ['a.TXT', '一\n\n二', ['0+5 一', '5+5 二'], 0],
  ['a.ass', ass, ['1.5+1.5 a, b\nc'], 1],
])('%s is read', async (name, text, captions, skipped) => {
  const result = await read(name, text);
  expect([briefly(result.captions), result.skippedCueCount]).toEqual([captions, skipped]);
});

test('an ASS style is taken over, and what is not is named', async () => {
  const { captions, warnings } = await read('a.ass', ass);
  expect(captions[0]?.style).toMatchObject({
    fontSizeRatioOfPlayHeight: 0.167,
    color: '#ff0000',
    textAlign: 'right',
    placement: { verticalAlign: 'top' },
    background: { enabled: true, color: 'rgba(0, 0, 0, 0.498)' },
  });
  expect(warnings).toHaveLength(3);
});

test('the older SSA format keeps its colour and place, and a drawing is no text', async () => {
  const { captions } = await read(
    'a.ssa',
    `[Script Info]
[V4 Styles]
Format: Name, PrimaryColour, Alignment
Style: Default,65535,6
[Events]
Format: Start, End, Text
Dialogue: 0:00:01.00,0:00:02.00,{\\pos(1,2)}甲{\\p1}m 0 0 l 9 9{\\p0}乙`,
  );
  expect(captions).toMatchObject([
    { text: '甲乙', style: { color: '#ffff00', textAlign: 'center', placement: { verticalAlign: 'top' } } },
  ]);
});

test('a script that is far too long for the cut is refused', () =>
  expect(read('a.txt', '行\n'.repeat(100))).rejects.toThrow('文稿 100 行'));

test.each([
  ['ab cd efghijk l', 'ab cd\nefghijk\nl'],
  ['一二三四五，六七', '一二三四\n五，六七'],
  ['一二三四「五」六', '一二三四\n「五」六'],
  ['一二三，四五六', '一二三，\n四五六'],
  ['一二三四五六。', '一二三四\n五六。'],
  ['Tavre一二', 'Tavre\n一二'],
])('%s wraps at five characters', (text, wrapped) => {
  const ctx = { measureText: (line: string) => ({ width: line.length }) as TextMetrics };
  expect(wrapCaptionText({ ctx, text, maxWidth: 5 })).toBe(wrapped);
});

test('speech is cut into captions that never overlap', () => {
  const segments = [
    { text: 'a b c d', start: 0, end: 2 },
    { text: ' ', start: 2, end: 2 },
    { text: 'e', start: 2, end: 2 },
  ];
  expect(briefly(chunkSegmentsToCaptions({ segments, wordsPerChunk: 3, minDuration: 1 }))).toEqual([
    '0+1.5 a b c',
    '1.5+1 d',
    '2.5+1 e',
  ]);
});

test('recognised captions keep up with a narration whose segments touch and are rounded', () => {
  const random = seededRandom(1);
  let end = 0;
  const said = Array.from({ length: 180 }, (_, index) => {
    const words = 1 + Math.floor(random() * 14);
    const start = end;
    end += words / 2.5;
    return { text: Array(words).fill(`word${index}`).join(' '), start, end };
  });
  // The last segment of a part that was recognised by itself often ends too late.
  const segments = said.map((segment, index) => ({
    ...segment,
    end: segment.end + (index % 30 === 29 ? 2 : 0),
  }));
  const captions = chunkSegmentsToCaptions({ segments });
  for (const { text, start } of said) {
    const caption = captions.find(other => other.text.startsWith(text.split(' ')[0] ?? ''));
    expect((caption?.startTime ?? Infinity) - start).toBeLessThanOrEqual(1);
  }
});
