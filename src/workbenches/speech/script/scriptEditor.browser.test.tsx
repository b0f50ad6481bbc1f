import { useRef, useState } from 'react';
import { expect, test, vi } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Modal } from '@/kit/overlays/Modal';
import { createSpeechDocument, type SpeechDocument, useSpeechDocument } from '../stores/speechDocument';
import { useTtsUndoShortcuts } from '../undo/useTtsUndoShortcuts';
import { plainScript, voiceMention } from './plainScript';
import { ScriptArea } from './ScriptArea';
import { ScriptEditor, type ScriptEditorProps } from './ScriptEditor';
import type { SsmlParams } from './ssml/ssml';
import type { ScriptHandle } from './useScriptEditing';

const anna = { id: 'anna', name: '安娜' };
const mentions = { anna: '@音频1' };

type Script = { text: string };

interface HostProps extends Partial<ScriptEditorProps> {
  document: SpeechDocument<Script>;
}

function Host({ document, ...props }: HostProps) {
  const value = useSpeechDocument(document, doc => doc.text);
  const rootRef = useRef<HTMLDivElement>(null);
  const [isAsking, setAsking] = useState(false);
  useTtsUndoShortcuts({ active: true, rootRef, history: document.history });
  return (
    <div ref={rootRef}>
      <ScriptEditor
        max={100}
        mentions={mentions}
        pickedVoices={[anna]}
        {...props}
        value={value}
        onChange={text => document.change({ text })}
      />
      <button type="button" onClick={() => setAsking(true)}>
        问一句
      </button>
      <Modal sub open={isAsking} title="问" onClose={() => setAsking(false)}>
        <input aria-label="答" />
      </Modal>
    </div>
  );
}

const createDocument = (text: string) =>
  createSpeechDocument<Script>({
    page: 'audio-gen',
    initial: () => ({ text }),
    fields: { text: { group: 'text', label: '编辑文案' } },
  });

async function open(text: string, props: Partial<ScriptEditorProps> = {}) {
  const document = createDocument(text);
  const handle: { current: ScriptHandle | null } = { current: null };
  await render(<Host {...props} document={document} ref={handle} />);
  await editor().click();
  const shows = (plain: string) => expect.poll(() => plainScript(document.read().text, mentions)).toBe(plain);
  return { document, script: () => handle.current as ScriptHandle, shows };
}

const editor = () => page.getByRole('textbox', { name: '配音文案' });

test('an at sign calls for a voice, whose chip takes its place; taking the chip out drops the voice, undo doesn’t', async () => {
  const [onOpenVoicePicker, onChipRemoved] = [vi.fn(), vi.fn()];
  const { document, script, shows } = await open('', { onOpenVoicePicker, onChipRemoved });
  await cdp().send('Input.imeSetComposition', { text: 'ni', selectionStart: 2, selectionEnd: 2 });
  await cdp().send('Input.insertText', { text: '你好' });
  await userEvent.keyboard('@');
  await expect.poll(() => onOpenVoicePicker.mock.calls.length).toBe(1);
  script().insertVoice(anna);
  await shows('你好@音频1');
  await userEvent.keyboard('说');
  await shows('你好@音频1说');
  document.step('导入文本', () => script().apply('新的'));
  await shows('新的');
  expect(onChipRemoved).not.toHaveBeenCalled();
  await userEvent.keyboard('{Control>}z{/Control}');
  await shows('你好@音频1说');
  await page.getByRole('button', { name: '移除 @安娜' }).click();
  await shows('你好说');
  expect(onChipRemoved.mock.calls).toEqual([['anna']]);
  await editor().click();
  await userEvent.keyboard('{End}{Shift>}{ArrowLeft}{/Shift}@');
  await expect.poll(() => onOpenVoicePicker.mock.calls.length).toBe(2);
  expect(script().isCalling()).toBe(true);
  await userEvent.keyboard('a{Backspace}');
  expect(onOpenVoicePicker).toHaveBeenCalledTimes(2);
});

test('a script that is emptied or written over keeps its voice', async () => {
  const onChipRemoved = vi.fn();
  const { shows } = await open(`你好${voiceMention(anna)}`, { onChipRemoved });
  await userEvent.keyboard('{Control>}a{/Control}再见');
  await shows('再见');
  await userEvent.keyboard('{Control>}a{/Control}{Delete}');
  await shows('');
  expect(onChipRemoved).not.toHaveBeenCalled();
});

test('a tag goes where the selection was before a dialog, whole or not at all', async () => {
  const onSelect = vi.fn();
  const { document, script, shows } = await open('我说银行里', { max: 12, onSelect });
  await userEvent.keyboard('{Home}{ArrowRight}{ArrowRight}{Shift>}{ArrowRight}{ArrowRight}{/Shift}');
  await expect.poll(() => onSelect.mock.lastCall?.[0]).toBe('银行');
  await page.getByRole('button', { name: '问一句' }).click();
  await page.getByRole('textbox', { name: '答' }).fill('x');
  expect(script().insertTag('<b>银行</b>')).toBe(true);
  await shows('我说<b>银行</b>里');
  expect(script().insertTag('<i/>')).toBe(false);
  script().insertText('😀😀');
  await shows('我说<b>银行</b>里');
  document.change({ text: '短' });
  script().insertText('123456789012345');
  await expect.poll(() => document.read().text.length).toBe(12);
});

test('what is typed or pasted stops at the limit', async () => {
  const { shows } = await open('12345', { max: 8 });
  await userEvent.keyboard('{End}67890{Home}x');
  await shows('12345678');
  await userEvent.keyboard('{End}{Backspace}');
  await shows('1234567');
});

test('what was just typed is there for the next key, and stays when the script changes in the same moment', async () => {
  const { document: script, shows } = await open('你好');
  await userEvent.keyboard('{End}');
  const type = async (text: string) => document.execCommand('insertText', false, text);
  await type('吗');
  window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Shift' }));
  expect(script.read().text).toBe('你好吗');
  await type('？');
  script.change({ text: '安娜：你好吗' });
  await shows('安娜：你好吗？');
  await expect.element(editor()).toHaveTextContent('安娜：你好吗？');
});

test('a time span is written in place, and its keys are its own', async () => {
  const { document, shows } = await open('敲门声', { timeSpans: true });
  await userEvent.keyboard('{Home}');
  await page.getByRole('button', { name: '插入时间戳' }).click();
  const from = page.getByRole('textbox', { name: '开始时间（秒）' });
  const to = page.getByRole('textbox', { name: '结束时间（秒）' });
  await expect.element(from).toHaveFocus();
  await userEvent.keyboard('2.5{Tab}');
  await expect.element(to).toHaveFocus();
  await userEvent.keyboard('19{Backspace}{Enter}');
  await shows('[2.5:1]敲门声');
  await expect.element(page.getByText('[').last()).toHaveAttribute('data-invalid', 'true');
  await to.fill('4');
  await userEvent.keyboard('{Enter}');
  await shows('[2.5:4]敲门声');
  expect(document.history.summary.getState().canUndo).toBe(true);
});

function MarkedUp({ document }: { document: SpeechDocument<Script> }) {
  const value = useSpeechDocument(document, doc => doc.text);
  const [params, setParams] = useState<SsmlParams>({});
  return (
    <ScriptArea
      value={value}
      onChange={text => document.change({ text })}
      ssmlMode
      ssmlParams={params}
      onSsmlParamsChange={setParams}
    />
  );
}

test('a word gets its pronunciation and a pause behind it', async () => {
  const document = createDocument('我说银行里');
  await render(<MarkedUp document={document} />);
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
  await expect.element(page.getByRole('button', { name: '发音' })).toBeDisabled();
  await editor().click();
  await userEvent.keyboard('{Home}{ArrowRight}{ArrowRight}{Shift>}{ArrowRight}{ArrowRight}{/Shift}');
  await press('发音');
  await expect.element(page.getByText('“银行”')).toBeVisible();
  await page.getByRole('textbox', { name: '拼音' }).fill('yin2 hang2');
  await press('应用');
  await press('停顿');
  await page.getByText('长停 (1s)', { exact: true }).click();
  await press('插入');
  await expect
    .poll(() => document.read().text)
    .toBe('我说<phoneme alphabet="py" ph="yin2 hang2">银行</phoneme><break time="1s"/>里');
  await expect.element(editor()).toHaveFocus();
  await userEvent.keyboard('的');
  await expect.poll(() => document.read().text).toMatch(/1s"\/>的里$/);

  await userEvent.keyboard('{End}{Shift>}{ArrowLeft}{/Shift}');
  await expect.element(page.getByRole('button', { name: '发音' })).toBeEnabled();
  await press('停顿');
  await press('插入');
  await expect.poll(() => document.read().text).toMatch(/的里<break time="1s"\/>$/);
  await userEvent.keyboard('{Shift>}{ArrowLeft}{/Shift}');
  await expect.element(page.getByRole('button', { name: '发音' })).toBeEnabled();
  document.change({ text: '新的文案' });
  await expect.element(page.getByRole('button', { name: '发音' })).toBeDisabled();
});
