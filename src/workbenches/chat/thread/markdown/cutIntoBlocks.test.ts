import { expect, test } from 'vitest';
import { type CutText, cutIntoBlocks } from './cutIntoBlocks';

test('a text that arrives in pieces is cut as if it had come whole', () => {
  const text = [
    '# 分镜\r\n\r\n第一段\n第二行',
    '1. 一\n\n   仍在一里\n\n2. 二',
    '```js\nconst a = [1, 2];\n\n\nconst b = 2;\n```',
    '| a | b |\n| - | - |\n| 1 | 2 |',
    '完。',
  ].join('\n\n');
  let cut: CutText | undefined;
  for (let length = 1; length <= text.length; length++) cut = cutIntoBlocks(text.slice(0, length), cut);
  expect(cut?.blocks.map(block => block.trim().slice(0, 4))).toEqual([
    '# 分镜',
    '第一段\n',
    '1. 一',
    '```j',
    '| a ',
    '完。',
  ]);
  expect(cut).toEqual(cutIntoBlocks(text));
});

test.each([
  ['quotes', `${'>'.repeat(2000)} 引用`, true],
  ['lists on one line', `${'- '.repeat(400)}列表`, true],
  [
    'lists line by line',
    Array.from({ length: 60 }, (_, depth) => `${'  '.repeat(depth)}- 项`).join('\n'),
    true,
  ],
  ['emphasis', '*a **b '.repeat(4000), true],
  ['brackets', '!['.repeat(9000), true],
  ['a long list', '- **项** [链接](https://a.test)\n'.repeat(500), false],
  ['a wide table', '| **a** | `b` |\n'.repeat(500), false],
  ['a shot list without blank lines', '**镜头**：*雨*落在 `窗` 前\n'.repeat(300), false],
  ['code in a longer fence', `\`\`\`\`md\n\`\`\`js\n${'a[b = `c;\n'.repeat(500)}\`\`\`\n\`\`\`\``, false],
  ['code', `\`\`\`js\n${'a[b] = `c`;\n'.repeat(500)}\`\`\``, false],
])('what would hold the page is told from what is only long: %s', (_name, text, isTangled) => {
  expect(cutIntoBlocks(text).isTangled ?? false).toBe(isTangled);
});
