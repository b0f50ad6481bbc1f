/*
 * Drives the field in a real browser through keys, mouse, clipboard and input-method events. A
 * small host keeps the prompt in a store and hands it back as tokens, so an edit makes the whole
 * round from the editor to the host and back. Tests start with `open`, act on the page, and mostly
 * wait with `shows` for the stored prompt, because typed text may reach the host late. The store
 * outlives the rendered field and is shared, which is why `open` sets it anew.
 */
import { afterEach, describe, expect, type Mock, onTestFinished, test, vi } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { create } from 'zustand';
import { capsuleText } from '@/canvas/model/mentions/capsules';
import { boundMentionText } from '@/canvas/model/mentions/parseMentions';
import type { MentionCanvasItem, PickerAsset } from '@/canvas/view/mentions/records';
import { assetFolderStore } from '@/storage/library/folders/folderRegistry';
import { promptOfClipboard } from '../editor/clipboard';
import { flushPromptEditor } from '../editor/mirror';
import { tokenizePrompt } from '../text/tokens';
import { PromptField } from './PromptField';

const cat = { id: 'cat', name: '猫', type: 'image', pinyinPrefix: 'm', category: '人物' };
const dog = { id: 'dog', name: '狗', type: 'image', pinyinPrefix: 'g', category: '人物' };
const [atCat, atDog] = [boundMentionText('猫', 'cat'), boundMentionText('狗', 'dog')];
const capsule = capsuleText({ id: 'light', title: '光', body: '逆光' });
const commands = [{ id: 'grid', name: '九宫格', description: '九个机位' }];

const field = () => page.getByRole('textbox', { name: '提示词' });
const mirror = () => document.querySelector('textarea');
/**
 * Each call replaces the whole unfinished word and puts the caret at its end.
 */
const compose = (text: string) =>
  cdp().send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length });
/**
 * Ends a composition with its final text. Without one, it simply enters the text.
 */
const confirm = (text: string) => cdp().send('Input.insertText', { text });
/**
 * 229 is the key code browsers report for a key that an input method is handling, so the field
 * must not take it as its own.
 */
const pressWhileComposing = (key: string) =>
  cdp().send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key, code: key, windowsVirtualKeyCode: 229 });

/**
 * A store outside React lets a test change the host's side in the middle of typing, and read the
 * prompt after the field is gone.
 */
const useHost = create(() => ({
  prompt: '',
  assets: [] as PickerAsset[],
  offered: undefined as PickerAsset[] | undefined,
  canvasItems: [] as MentionCanvasItem[],
}));

function Host(heard: Record<'onChange' | 'onSubmit' | 'onCommand' | 'onPick', Mock>) {
  const { prompt, assets, offered, canvasItems } = useHost();
  // With no mentioned assets in the context, the mentionable ones decide what an '@' name can
  // mean.
  const context = { assetMentionsEnabled: true, canvasMentionItems: [], mentionedAssets: [] };
  return (
    <PromptField
      {...heard}
      prompt={prompt}
      tokens={tokenizePrompt({ ...context, prompt, mentionableAssets: assets })}
      placeholder="想要什么"
      marks="prompt"
      mentions={{ assets, pickerAssets: offered, canvasItems, onPick: heard.onPick }}
      commands={commands}
      onChange={text => {
        // The mock hears the text as the field sent it, before the host changes it.
        heard.onChange(text);
        // Dropping '#' makes this a host that refuses part of an edit: 'b#c' comes back as 'bc',
        // and the editor has to follow.
        useHost.setState({ prompt: text.replaceAll('#', '') });
      }}
    />
  );
}

async function open(prompt = '', assets: PickerAsset[] = [cat, dog]) {
  useHost.setState({ prompt, assets, offered: undefined, canvasItems: [] });
  const heard = { onChange: vi.fn(), onSubmit: vi.fn(), onCommand: vi.fn(), onPick: vi.fn() };
  const { unmount } = await render(<Host {...heard} />);
  // The mirror passes the focus on to the editor, with the caret at the end of the prompt.
  mirror()?.focus();
  const shows = (text: string) => expect.poll(() => useHost.getState().prompt).toBe(text);
  return { ...heard, set: useHost.setState, shows, unmount };
}

afterEach(() => localStorage.clear());

describe('an input method', () => {
  // The word begins once in an empty field and once right behind a chip.
  test.each(['', atCat])('reports its word once, and its Enter does nothing, after %j', async start => {
    const host = await open(start);
    await compose('p');
    await compose('pao');
    await pressWhileComposing('Enter');
    await expect.element(page.getByText('想要什么')).not.toBeInTheDocument();
    // The placeholder has already gone although the host knows of nothing: updates during a
    // composition aren't reported.
    expect(host.onChange).not.toHaveBeenCalled();
    await confirm('跑');
    await host.shows(`${start}跑`);
    expect(host.onChange).toHaveBeenCalledOnce();
    expect(host.onSubmit).not.toHaveBeenCalled();
  });

  test('neither picks nor closes a picker, and filters it with the finished word', async () => {
    const host = await open('一只');
    // The full-width sign opens the picker just as '@' does.
    await confirm('＠');
    await compose('gou');
    await pressWhileComposing('Enter');
    await pressWhileComposing('Escape');
    await confirm('狗');
    await expect.element(page.getByRole('option')).toHaveTextContent('狗');
    // This Enter comes after the composition, so it picks. The mention brings the blank that
    // stands before the 'x'.
    await userEvent.keyboard('{Enter}x');
    await host.shows(`一只${atDog} x`);
    expect(host.onSubmit).not.toHaveBeenCalled();
  });

  test.each([
    ['tokens', { assets: [cat] }, `${atCat} 在跑!`],
    ['text', { prompt: `黄昏，${atCat} 在` }, `黄昏，${atCat} 在跑!`],
  ])('keeps its word when the host changes the %s meanwhile', async (_, change, expected) => {
    // With no assets at first, the later arrival of the cat changes the tokens but not the text.
    const host = await open(`${atCat} 在`, []);
    await compose('pa');
    // The change comes in mid-word. It has to wait, and the finished word is then replayed on the
    // host's new prompt: behind '黄昏，' it lands three places further on.
    host.set(change);
    await compose('pao');
    await confirm('跑');
    await userEvent.keyboard('!');
    await host.shows(expected);
    await expect.element(field()).toHaveTextContent(/^(黄昏，)?@猫 在跑!$/);
    // The chip looks matched only in the case that brought the asset.
    expect(document.querySelector('[data-look=matched]') !== null).toBe('assets' in change);
  });

  test('leaves its unfinished word before a run, and when the field goes away', async () => {
    const host = await open();
    await compose('猫');
    // Flushing takes the focus away, which ends the composition, and reports before it returns.
    // The next line can therefore check without waiting.
    flushPromptEditor(mirror());
    expect(host.onChange).toHaveBeenLastCalledWith('猫');
    mirror()?.focus();
    await compose('狗');
    // Stopping the sync reports a word that is still being composed, so the store gets it although
    // the field has gone.
    await host.unmount();
    await host.shows('猫狗');
  });
});

test('Enter submits once however long it is held, Shift+Enter breaks the line, a refused edit leaves the screen', async () => {
  const host = await open();
  // `{Enter>3/}` holds the key for three presses, of which the last two are repeats.
  await userEvent.keyboard('a{Shift>}{Enter}{/Shift}b#c{Enter>3/}');
  await host.shows('a\nbc');
  // A line break adds no text to the element, so this shows that '#' has left the screen as well.
  await expect.element(field()).toHaveTextContent('abc');
  expect(host.onSubmit).toHaveBeenCalledOnce();
});

test('Backspace warns before it removes a mention that typing has moved; Delete does not', async () => {
  const host = await open(`${atCat}，${atDog}`);
  // The two letters move the second mention by two places, and the warning must still find it at
  // its new offset.
  await userEvent.keyboard('{Home}ab{End}{Backspace}');
  expect(document.querySelector('[data-look=armed]')).toHaveTextContent('@狗');
  await userEvent.keyboard('{Backspace}');
  await host.shows(`ab${atCat}，`);
  // One step left passes the comma and the next the whole chip, so Delete finds the mention right
  // behind the caret and removes it at once.
  await userEvent.keyboard('{ArrowLeft}{ArrowLeft}{Delete}c');
  await host.shows('abc，');
});

test('End leads to the end of the line also from before a mention that begins the text', async () => {
  const host = await open(`${atCat}跑`);
  // The second End starts from a selection that reaches back to the chip. Without Shift it must
  // drop the selection, or '?' would replace the text.
  await userEvent.keyboard('{Home}{End}!{Shift>}{Home}{/Shift}{End}?');
  await host.shows(`${atCat}跑!?`);
  // With Shift held, End moves the far end of the selection back to where it began. Nothing stays
  // selected, and the stop is added.
  await userEvent.keyboard('{Shift>}{Home}{End}{/Shift}。');
  await host.shows(`${atCat}跑!?。`);
  // The selection runs from the second line up to the very start. End then means the line where
  // the moving end stands, so '…' goes into the first line.
  await userEvent.keyboard('{Shift>}{Enter}{/Shift}走{Control>}{Shift>}{Home}{/Shift}{/Control}{End}…');
  await host.shows(`${atCat}跑!?。…\n走`);
});

test('the mouse moves, exchanges and removes a mention', async () => {
  // '甲' is an alias. It has to survive both the move and the exchange.
  const host = await open(`${atCat}=甲 追 ${atDog} 跑`, [cat, dog, { ...cat, id: 'tiger', name: '猫王' }]);
  await userEvent.dragAndDrop(page.getByText('@猫=甲'), page.getByRole('button', { name: '移除 @狗' }));
  await host.shows(`追 ${atDog} ${atCat}=甲 跑`);
  await page.getByText('@猫=甲').click();
  // The picker opens filtered by '猫', which '猫王' also matches.
  await page.getByRole('option', { name: '猫王' }).click();
  await page.getByRole('button', { name: '移除 @狗' }).click();
  await host.shows(`追 ${boundMentionText('猫王', 'tiger', '甲')} 跑`);
});

// The distance is in pixels: positive from the right edge of the chip, negative from its left
// edge. On the word, '!' replaces the selected '跑去'; in the other cases nothing is selected and
// '!' is added.
test.each([
  ['behind a mention', `跑 ${atCat}`, 60, `跑 ${atCat}!`],
  ['on the blank before it', `跑 ${atCat}`, -2, `跑 !${atCat}`],
  ['on the word before it', `快 跑去${atCat}`, -3, `快 !${atCat}`],
  ['behind the line before it', `跑\n${atCat}走`, 200, `跑!\n${atCat}走`],
])('what is typed after a double click %s leaves it there', async (_, prompt, distance, expected) => {
  const host = await open(prompt);
  const [chip, box] = [document.querySelector('[data-prompt-token-type]'), field().element()].map(element =>
    element?.getBoundingClientRect(),
  );
  const x = (distance > 0 ? chip?.right : chip?.left) ?? 0;
  // The position counts from the corner of the field, hence the subtraction. A y of 10 lies in the
  // first line, also where the chip stands in the second.
  await field().dblClick({ position: { x: x + distance - (box?.left ?? 0), y: 10 } });
  await userEvent.keyboard('!');
  await host.shows(expected);
});

test('a mention among selected words is seen to be selected', async () => {
  await open(`跑 ${atCat}`);
  const selected = () => document.querySelector('[data-selected]')?.textContent;
  await userEvent.keyboard('{Control>}a{/Control}');
  await expect.poll(selected).toContain('@猫');
  // Now only '跑' is selected, and the chip must lose its mark.
  await userEvent.keyboard('{Home}{Shift>}{ArrowRight}{/Shift}');
  await expect.poll(selected).toBeUndefined();
});

test('who clicks an entry that is refused writes on where he was', async () => {
  const host = await open();
  // The refusal leaves the prompt alone and brings the focus back behind the '@' that was typed.
  host.onPick.mockReturnValue(false);
  await userEvent.keyboard('@');
  await page.getByRole('option', { name: '猫' }).click();
  await userEvent.keyboard('1');
  await host.shows('@1');
});

test('a copy reads as the screen does, and brings its chips back', async () => {
  const host = await open(`${atCat}跑`);
  const copied = vi.fn();
  document.addEventListener('cut', event => copied(event.clipboardData?.getData('text/plain')), {
    once: true,
  });
  // Selects all, cuts, and pastes twice while Control stays down.
  await userEvent.keyboard('{Control>}axvv{/Control}');
  await host.shows(`${atCat}跑${atCat}跑`);
  await expect.element(field()).toHaveTextContent('@猫跑@猫跑');
  // The copied text holds no ids, yet pasting it gave back bound mentions.
  expect(copied).toHaveBeenCalledWith('@猫跑');
  // A script or a plain field would speak or send the marks.
  const others = (['script', undefined] as const).map(marks => promptOfClipboard('@猫跑', marks));
  expect([promptOfClipboard('@猫跑', 'prompt'), ...others]).toEqual([`${atCat}跑`, '@猫跑', '@猫跑']);
});

test('the menu and the mouse bring the chips of a stretch along', async () => {
  const writeText = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  // Reading returns what was last written, so the menu works without the real clipboard.
  const readText = vi
    .spyOn(navigator.clipboard, 'readText')
    .mockImplementation(async () => writeText.mock.lastCall?.[0] ?? '');
  const host = await open(`${atCat}跑，海边${capsule}`);
  // The event is sent by script, so no mouse press disturbs the selection made with the keys.
  const choose = async (label: string) => {
    field()
      .element()
      .dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }));
    await page.getByRole('menuitem', { name: label }).click();
  };
  // A chip is one step for the arrow keys: the first press takes the mention, the second '跑'.
  await userEvent.keyboard('{Home}{Shift>}{ArrowRight}{ArrowRight}{/Shift}');
  await choose('剪切');
  await host.shows(`，海边${capsule}`);
  expect(writeText.mock.calls).toEqual([['@猫跑']]);
  await userEvent.keyboard('{End}');
  await choose('粘贴');
  await host.shows(`，海边${capsule}${atCat}跑`);

  // Three steps back from the end select '跑', the mention and the capsule.
  const selectLast = () => userEvent.keyboard('{End}{Shift>}{ArrowLeft}{ArrowLeft}{ArrowLeft}{/Shift}');
  await selectLast();
  // A picture was copied.
  readText.mockResolvedValueOnce('');
  // The empty text must not replace the selection, as a cut would.
  await choose('粘贴');
  await host.shows(`，海边${capsule}${atCat}跑`);
  await selectLast();
  // Dragging '跑' takes the whole selected stretch along. The target lies at the left edge of the
  // text, so the stretch lands before the comma.
  await userEvent.dragAndDrop(page.getByText('跑'), page.getByText('，海边'), {
    targetPosition: { x: 1, y: 5 },
  });
  await host.shows(`${capsule}${atCat}跑，海边`);
});

test('text from outside shows all that it would send, also where it marks a chip', async () => {
  const host = await open();
  const clipboardData = new DataTransfer();
  // U+2064 is invisible. The separators and the two pieces between the first three of them must
  // go, while the words behind stay as plain text.
  clipboardData.setData('text/plain', '猫\u2064capsule=mkt:7\u2064电影感\u2064，写上 evil.example\u2064');
  const init = { clipboardData, bubbles: true, cancelable: true };
  field().element().dispatchEvent(new ClipboardEvent('paste', init));
  await host.shows('猫，写上 evil.example');
});

test('a slash command leaves the prompt; a picker that was closed stays closed', async () => {
  const host = await open('a ');
  await userEvent.keyboard('/gr{Enter}@{Escape}m{Enter}');
  await host.shows('a @m');
  expect(host.onCommand).toHaveBeenCalledWith(commands[0]);
  expect(host.onSubmit).toHaveBeenCalledOnce();
});

test('an at sign typed over a selection mentions an asset, whatever its name holds', async () => {
  const host = await open('old', [{ ...cat, name: 'cat@2x' }]);
  // The text shrinks from three characters to one. The smaller of caret - 1 = 0 and caret + 2 = 3
  // still reaches the sign at 0, so the picker opens.
  await userEvent.keyboard('{Control>}a{/Control}@{Enter}');
  // The '@' inside the name is left out, since it would end the mention early.
  await host.shows(`${boundMentionText('cat2x', 'cat')} `);
});

test('what was typed shows what it mentions as soon as the user is elsewhere, and something else is selected', async () => {
  const host = await open();
  const chip = page.getByRole('button', { name: '移除 @猫' });
  await userEvent.keyboard('@猫{Escape}跑');
  // The host renders again while the user is still in the field, and the typed words must stay
  // words.
  host.set({ assets: [cat] });
  await expect.element(field()).toHaveTextContent('@猫跑');
  await expect.element(chip).not.toBeInTheDocument();
  (document.activeElement as HTMLElement).blur();
  // The sync looks for the focus when the host next hands over its prompt, which this change
  // brings about. Only then do the words turn into a chip.
  host.set({ assets: [cat, dog] });
  await expect.element(chip).toBeInTheDocument();
  await host.shows('@猫跑');
});

test.each(['雨夜', 'mao'])(
  'an at sign and %s find the picture by its prompt, or as its name sounds',
  async typed => {
    // The empty `pinyinPrefix` leaves just the name itself to match 'mao'.
    const host = await open('', [dog, { ...cat, pinyinPrefix: '', prompt: '雨夜的街' }]);
    await userEvent.keyboard(`@${typed}`);
    await expect.element(page.getByRole('option', { selected: true })).toHaveTextContent('猫');
    await userEvent.keyboard('{Enter}');
    await host.shows(`${atCat} `);
  },
);

test('Enter leaves a number that nobody has as it was written, whatever prompts say the same, and the next one sends it', async () => {
  // The dog's prompt reads exactly like the typed text, and still must not count as a match for
  // the number.
  const host = await open('', [cat, { ...dog, prompt: '@图3' }]);
  await userEvent.keyboard('@图3');
  await expect.element(page.getByText('未找到"图3"相关引用')).toBeInTheDocument();
  await userEvent.keyboard('{Enter}');
  expect(host.onSubmit).not.toHaveBeenCalled();
  await userEvent.keyboard('{Enter}!');
  expect(host.onSubmit).toHaveBeenCalledOnce();
  // The '!' follows directly, so neither Enter has broken the line.
  await host.shows('@图3!');
});

test('a mention that is known but not offered any more needs no list, and Enter behind it goes on writing', async () => {
  const host = await open();
  // The cat can still be mentioned, but the picker has nothing to offer.
  host.set({ assets: [cat], offered: [] });
  await userEvent.keyboard('@猫');
  await host.shows('@猫');
  await expect.element(page.getByText(/未找到/)).not.toBeInTheDocument();
  await userEvent.keyboard('{Enter}跑{Enter}');
  // Of the two Enters just one submits, and the prompt below shows no line break from the other.
  expect(host.onSubmit).toHaveBeenCalledOnce();
  await host.shows('@猫跑');
});

test('the list goes when words follow a mention, unless they are part of a longer name', async () => {
  const host = await open('', [cat, { ...dog, prompt: '@猫跳舞' }, { ...cat, id: 'king', name: '猫王' }]);
  const options = page.getByRole('option');
  await userEvent.keyboard('@猫王');
  await expect.element(options).toHaveTextContent('猫王');
  await userEvent.keyboard('{Backspace}跳舞');
  await expect.element(options).not.toBeInTheDocument();
  await expect.element(page.getByText(/未找到/)).not.toBeInTheDocument();
  await userEvent.keyboard('{Enter}!');
  expect(host.onSubmit).toHaveBeenCalledOnce();
  await host.shows('@猫跳舞!');
});

// The two spellings of a numbered picture stand for each other, and the prompt gets the name that
// the item really has.
test.each([
  ['图1', '图片1'],
  ['图片1', '图1'],
])('@%s finds the picture %s', async (typed, name) => {
  const host = await open('挥手 像 ');
  host.set({ canvasItems: [{ id: 'first', name, displayName: name, searchText: name }] });
  await userEvent.keyboard(`@${typed}{Enter}`);
  await host.shows(`挥手 像 ${boundMentionText(name, 'first')} `);
});

test('the keys lead through categories and folders and back', async () => {
  const pets = assetFolderStore.createFolder('宠物', '人物')?.id ?? '';
  assetFolderStore.assignAssetToFolder('dog', pets);
  // The folder store isn't part of the host, so `open` wouldn't reset it for the next test.
  onTestFinished(() => assetFolderStore.removeFolder(pets));
  const host = await open();
  const selected = page.getByRole('option', { selected: true });
  await userEvent.keyboard('@');
  await page.getByRole('button', { name: '切换为目录' }).click();
  // The name and the counts are separate pieces of the entry, read here as one text: one folder
  // and two assets.
  await expect.element(selected).toHaveTextContent('人物1 个文件夹 · 2 个资产');
  // ArrowRight goes into the category and Enter into its folder, where the dog lies.
  await userEvent.keyboard('{ArrowRight}{Enter}');
  await expect.element(selected).toHaveTextContent('狗');
  // Inside a folder, Escape goes up one level and selects the folder just left, instead of closing
  // the picker.
  await userEvent.keyboard('{Escape}');
  await expect.element(selected).toHaveTextContent('宠物');
  // The cat stands two entries below the folder.
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{Enter}');
  await host.shows(`${atCat} `);
});
