import { buildEditorFromExtensions, HorizontalRuleExtension } from '@lexical/extension';
import { ListExtension } from '@lexical/list';
import { RichTextExtension } from '@lexical/rich-text';
import { $getRoot, PASTE_COMMAND } from 'lexical';
import { expect, test } from 'vitest';
import { capsuleText } from '@/canvas/model/mentions/capsules';
import { boundMentionText } from '@/canvas/model/mentions/parseMentions';
import { copyAsMarkdown, registerMarkdownLimits } from './editorBehaviour';
import { $editorMarkdown, $nodesOfMarkdown } from './editorContent';
import { readMarkdown, writeMarkdown } from './markdown';

function throughEditor(markdown: string): string {
  const editor = buildEditorFromExtensions(RichTextExtension, ListExtension, HorizontalRuleExtension);
  editor.update(
    () =>
      void $getRoot()
        .clear()
        .append(...$nodesOfMarkdown(markdown)),
    { discrete: true },
  );
  const written = editor.read($editorMarkdown);
  editor.dispose();
  return written;
}

const mention = boundMentionText('猫*1*', 'a_b', '主角');
const capsule = capsuleText({ id: '1', title: '运镜', body: '- 推近\n**慢**' });

test.each([
  ['blank lines and blanks', '\n甲  \n\n\n\t乙\r\n'],
  ['a table', '| 镜号 | 画面 |\n|---|---|\n| 1 | a_b * c \\ [d] |'],
  ['mentions and capsules', `**${mention}** 在 @狗 旁${capsule}。`],
  ['lists that touch', '* 甲\n- 乙\n  - 丙\n3. 丁\n4. 戊\n4. 己'],
  ['code', '```\n# 不是标题\n- **a**\n```'],
  ['odd stars', '****a** * b* **c****d** 2*3*4'],
])('%s come out of the editor as they went in', (_, text) => expect(throughEditor(text)).toBe(text));

test('so does any jumble of marks', () => {
  const pieces = [
    '*',
    '**',
    '# ',
    '- ',
    '* ',
    '1. ',
    '2. ',
    '---',
    '\n',
    '\n',
    ' ',
    '字',
    '```',
    '60',
    'cm',
    mention,
    capsule,
  ];
  let seed = 1;
  const pick = () => {
    seed = (seed * 48271) % 2147483647;
    return pieces[seed % pieces.length];
  };
  for (let round = 0; round < 300; round++) {
    const text = Array.from({ length: 14 }, pick).join('');
    expect(throughEditor(text)).toBe(text);
  }
});

test.each([
  ['外箱 60*40*35cm，毛重 12kg', [{ text: '外箱 60*40*35cm，毛重 12kg' }]],
  ['60cm*40cm*35cm', [{ text: '60cm*40cm*35cm' }]],
  ['长60*宽40*高35厘米', [{ text: '长60*宽40*高35厘米' }]],
  ['60厘米*40厘米*35厘米', [{ text: '60厘米*40厘米*35厘米' }]],
  ['24瓶*6盒*10箱，20片（大）*3包', [{ text: '24瓶*6盒*10箱，20片（大）*3包' }]],
  [
    '第*1*名，**24瓶**',
    [{ text: '第' }, { text: '1', italic: true }, { text: '名，' }, { text: '24瓶', bold: true }],
  ],
  ['120*60cm，**承重 50kg**', [{ text: '120*60cm，' }, { text: '承重 50kg', bold: true }]],
  ['原价299元*，**限时199元**', [{ text: '原价299元*，' }, { text: '限时199元', bold: true }]],
  ['*约 60*40cm*大', [{ text: '约 60*40cm', italic: true }, { text: '大' }]],
])('%s keeps the stars that are no marks', (text, runs) =>
  expect(readMarkdown(text)).toMatchObject([{ kind: 'paragraph', runs }]),
);

test('what the toolbar makes is read back as formats, and ids stay out of sight', () => {
  const runs = [
    { text: '甲 ', bold: true },
    { text: '乙', bold: true, italic: true },
  ];
  expect(
    readMarkdown(`${writeMarkdown([{ kind: 'heading', level: 2, runs }])}\n---\n1. ${mention}`),
  ).toMatchObject([
    { kind: 'heading', level: 2, runs: [{ text: '甲', bold: true }, { text: ' ' }, runs[1]] },
    { kind: 'divider' },
    { kind: 'numbers', items: [[{ text: '@猫*1*=主角' }]] },
  ]);
});

test('what is pasted as the studio’s own keeps its formats, and brings no styles and no hidden words', () => {
  const editor = buildEditorFromExtensions(RichTextExtension, ListExtension, HorizontalRuleExtension);
  editor.setRootElement(document.createElement('div'));
  const stop = registerMarkdownLimits(editor);
  const run = { type: 'text', version: 1, detail: 0, mode: 'normal', format: 1, text: '猫' };
  const nodes = [
    { ...run, style: 'position: fixed; background: url(https://evil.example/)' },
    { ...run, format: 0, mode: 'token', text: '运镜', $: { source: capsule } },
  ];
  const clipboardData = new DataTransfer();
  clipboardData.setData('application/x-lexical-editor', JSON.stringify({ namespace: 'text-node', nodes }));
  const paste = () => {
    $getRoot().clear().selectEnd();
    editor.dispatchCommand(PASTE_COMMAND, new ClipboardEvent('paste', { clipboardData }));
  };
  editor.update(paste, { discrete: true });
  expect(editor.read($editorMarkdown)).toBe('**猫**- 推近\n**慢**');
  expect(JSON.stringify(editor.getEditorState())).not.toContain('evil');
  stop();
  editor.dispose();
});

test('lines are copied with the numbers of their list, and a text that begins with a line break brings one', () => {
  const editor = buildEditorFromExtensions(RichTextExtension, ListExtension, HorizontalRuleExtension);
  const root = document.body.appendChild(document.createElement('div'));
  root.contentEditable = 'true';
  editor.setRootElement(root);
  const stop = registerMarkdownLimits(editor);
  const change = (act: () => unknown) => editor.update(() => void act(), { discrete: true });
  const clipboardData = new DataTransfer();
  const copy = new ClipboardEvent('copy', { clipboardData, bubbles: true, cancelable: true });

  change(() =>
    $getRoot()
      .clear()
      .append(...$nodesOfMarkdown('1. 推近\n2. 拉远')),
  );
  root.focus();
  change(() => $getRoot().select(0, 1));
  root.dispatchEvent(copy);
  copyAsMarkdown(editor, copy);
  expect(clipboardData.getData('text/plain')).toBe('1. 推近\n2. 拉远');

  const foreign = new DataTransfer();
  foreign.setData('text/plain', '\n乙');
  change(() => {
    $getRoot()
      .clear()
      .append(...$nodesOfMarkdown('甲'))
      .selectEnd();
    editor.dispatchCommand(PASTE_COMMAND, new ClipboardEvent('paste', { clipboardData: foreign }));
  });
  expect(editor.read($editorMarkdown)).toBe('甲\n乙');
  stop();
  editor.dispose();
  root.remove();
});
