/*
 * Runs the asset panels, the import paths and sticker loading in a real browser, with films made
 * by ffmpeg where decoding matters. The panel tests go through show, which opens a cut, renders
 * the panel and returns the editor to drive or spy on. Bridge answers are held back by
 * waitingBridge, so a test decides when a request succeeds or fails. Outcomes are read from the
 * page, the spies and the toast store.
 */
import { mediaAsset, videoClip } from '@tests/builders/cut';
import { countingFilm, ffmpeg } from '@tests/builders/films';
import { openCut, tracksOf } from '@tests/builders/openCut';
import type { ReactNode } from 'react';
import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '@/kit/theme/base.css';
import '@/kit/theme/tokens.css';
import type { WorkbenchBridge } from '../../bridge/bridgeClient';
import { importMediaFiles } from '../../media/import/importMediaFiles';
import { filmstripStore } from '../../media/video/filmstripStore';
import type { VideoElement } from '../../model/elements';
import type { MediaAsset } from '../../model/media';
import { EditorSessionGuards } from '../../page/EditorSessionGuards';
import { useMediaPreviewStore } from '../../preview/mediaPreviewStore';
import { flagsProvider } from '../../stickers/providers/flags';
import { BLANK_STICKER_IMAGE } from '../../stickers/records';
import { loadStickerImage } from '../../stickers/stickerImages';
import { editorStorage } from '../../storage/editorStorage';
import { useToasts } from '../../ui/toast';
import { useAssetPanelStore } from '../assetPanelStore';
import { EffectsPanel } from './effects/EffectsPanel';
import { processCanvasImportEntries } from './hostImport/canvasImport';
import { CanvasImportDialog } from './hostImport/importDialogs';
import { MediaPanel } from './media/MediaPanel';
import { SoundsPanel } from './sounds/SoundsPanel';
import { TransitionsPanel } from './transitions/TransitionsPanel';

/**
 * For a string, exact keeps a short name such as 叮 from matching inside a longer one; for a RegExp
 * it has no effect.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
/**
 * hasText matches substrings, so 镜头1 would also find 镜头10. The names a test asks for must not be
 * contained in one another.
 */
const item = (name: string) => page.getByRole('option').filter({ hasText: name });
/**
 * Returns the pending assertion, not the element, so callers have to await the matcher they chain
 * to it.
 */
const text = (words: string | RegExp) => expect.element(page.getByText(words));
const namesOf = (selector: string) =>
  [...document.querySelectorAll(`${selector} figcaption`)].map(({ textContent }) => textContent).join(' ');
const toasts = () => useToasts.getState().toasts.map(({ message }) => message);

async function show(panel: ReactNode, assets: MediaAsset[] = [], main: VideoElement[] = []) {
  // The cut is opened before rendering, so that the panel finds its media there. The fixed
  // viewport and box keep the number of items in view steady.
  const editor = openCut({ assets, main });
  await page.viewport(800, 600);
  await render(
    <div style={{ width: 300, height: 400 }}>
      <EditorSessionGuards />
      {panel}
    </div>,
  );
  return editor;
}

/** Each call waits until the test answers it. */
function waitingBridge() {
  // A queue of unanswered calls, oldest first. The arguments are not recorded, so a test has to
  // answer in the order in which the panel asks.
  const calls: { resolve(answer: unknown): void; reject(error: Error): void }[] = [];
  const call = () => new Promise((resolve, reject) => calls.push({ resolve, reject }));
  async function nextCall() {
    // The request may go out some time after the render or click that causes it, so this waits for
    // one instead of reading an empty queue.
    await expect.poll(() => calls.length).toBeGreaterThan(0);
    return calls.shift();
  }
  return { bridge: { call } as unknown as WorkbenchBridge, nextCall };
}

// The stores live at module level and outlast a test. Without the reset, list view or a highlight
// from one test would carry into the next.
afterEach(() => {
  vi.restoreAllMocks();
  useToasts.setState({ toasts: [] });
  useAssetPanelStore.setState(useAssetPanelStore.getInitialState());
});

test('media are sorted, filtered, gathered and renamed, and the keys still work the cut', async () => {
  const editor = await show(<MediaPanel />, [
    mediaAsset('a', { name: '镜头10', duration: 1 }),
    mediaAsset('b', { name: '镜头2', duration: 3 }),
    mediaAsset('c', { name: '配乐', type: 'audio', duration: 2 }),
    mediaAsset('d', { name: '倒放', ephemeral: true }),
  ]);
  // The first entry is taken before any menu is used, so it shows the default order, by name
  // ascending.
  const orders = [namesOf('[role=option]')];
  for (const [menu, row] of [
    [/排序/, '时长'],
    [/排序/, '时长'],
    [/素材类型/, '视频'],
  ] as const) {
    await button(menu).click();
    await page.getByRole('menu').getByText(row).click();
    orders.push(namesOf('[role=option]'));
  }
  // By name, 镜头2 precedes 镜头10, so digits compare as numbers. The first pick of 时长 sorts 1, 2, 3
  // seconds and the second turns that round. The video filter then drops 配乐 but keeps the order.
  // The ephemeral 倒放 is in none of the lists.
  expect(orders).toEqual(['镜头2 镜头10 配乐', '镜头10 配乐 镜头2', '镜头2 配乐 镜头10', '镜头2 镜头10']);

  const toggle = vi.spyOn(editor.playback, 'toggle').mockImplementation(() => {});
  await item('镜头2').click();
  await item('镜头10').click({ modifiers: ['Shift'] });
  await userEvent.keyboard(' ');
  expect(toggle).toHaveBeenCalledOnce();
  // Shift extends the selection to both shots, while the preview stays with b, the one that was
  // clicked plainly.
  expect([namesOf('[aria-selected=true]'), useMediaPreviewStore.getState().assetId]).toEqual([
    '镜头2 镜头10',
    'b',
  ]);

  const rename = vi.spyOn(editor.media, 'renameMediaAsset').mockImplementation(() => {});
  await item('镜头2').click({ button: 'right' });
  await page.getByRole('menuitem', { name: '重命名' }).click();
  await page.getByLabelText('新名称').fill('日出');
  // An Enter pressed during composition only confirms the input method's text, so it must not
  // submit the name. It is built by hand to carry isComposing.
  const composed = new KeyboardEvent('keydown', { key: 'Enter', isComposing: true, bubbles: true });
  page.getByLabelText('新名称').element().dispatchEvent(composed);
  expect(rename).not.toHaveBeenCalled();
  await userEvent.keyboard('{Enter}');
  expect(rename.mock.calls).toMatchObject([[{ id: 'b', name: '日出' }]]);
});

test.each([
  ['a transition', TransitionsPanel, '叠化'],
  ['an effect', EffectsPanel, '反色'],
])('%s is not added to a locked track', async (_, Panel, name) => {
  const editor = await show(<Panel />, [mediaAsset('film')], [videoClip('a'), videoClip('b', { at: 5 })]);
  // An element effect demands exactly one selected visual clip. With a selected, the lock is the
  // one thing left to refuse it, and the toast has to say so.
  editor.selection.setSelectedElements({ elements: [{ trackId: 'main', elementId: 'a' }] });
  editor.timeline.toggleTrackLock({ trackId: 'main' });
  const before = tracksOf(editor);
  const card = page.getByRole('figure').filter({ hasText: name });
  await card.hover();
  await card.getByRole('button').click();
  expect([tracksOf(editor), toasts()]).toEqual([before, ['轨道已锁定，请先解锁']]);
});

test('of 300 strips only those near the view open their film', async () => {
  const request = vi.spyOn(filmstripStore, 'request').mockImplementation(() => {});
  // A set of ids, since one strip may ask more than once.
  const asked = () => new Set(request.mock.calls.map(([{ mediaId }]) => mediaId));
  useAssetPanelStore.setState({ mediaViewMode: 'list' });
  await show(
    <MediaPanel />,
    Array.from({ length: 300 }, (_, index) => mediaAsset(`${index}`, { name: `镜头${index}` })),
  );
  await expect.poll(asked).toContain('0');
  useAssetPanelStore.getState().requestRevealMedia('299');
  await expect.poll(asked).toContain('299');
  // The bound covers both ends of the list together: had the jump from 0 to 299 asked for the
  // strips in between, the count would be near 300.
  expect(asked().size).toBeLessThan(60);
});

test('a sound that can’t be played is refused, and a stream that begins late has its picture', async () => {
  const typed = (file: File, type: string) => new File([file], file.name, { type });
  const files = [
    typed(await ffmpeg('-f lavfi -i sine=d=0.3 -c:a ac3', 'dolby.mp4'), 'audio/mp4'),
    typed(
      await ffmpeg('-f lavfi -i color=s=64x36:d=0.3 -output_ts_offset 5', 'late.mkv'),
      'video/x-matroska',
    ),
  ];
  // toMatchObject also compares the array's length, so this proves that dolby.mp4 is missing from
  // the result. The other film's stream starts at 5 s and lasts 0.3 s, so a picture sought at 0
  // would find nothing.
  expect(await importMediaFiles({ files })).toMatchObject([
    { name: 'late.mkv', thumbnailUrl: expect.any(String) },
  ]);
  expect(toasts()).toEqual(['处理 dolby.mp4 失败']);
});

test('a film that is cut off comes in as far as it goes, and is named', async () => {
  // With faststart the index stands at the front, so cutting 500 bytes off the end costs picture
  // data and leaves the index whole.
  const whole = await countingFilm('whole.mp4', { options: '-movflags +faststart' });
  const part = new File([whole.slice(0, -500)], 'part.mp4');
  const [intact, cutOff] = await importMediaFiles({ files: [whole, part] });
  expect(intact?.duration).toBe(4);
  expect(cutOff?.duration).toBeGreaterThan(1);
  expect(cutOff?.duration).toBeLessThan(3.9);
  expect(toasts()).toEqual(['part.mp4 不完整']);
});

test('a film from the canvas is known also where its index has moved to the front', async () => {
  const held = await countingFilm('film.mov', { sound: 'sine' });
  // The streams are copied, not encoded again: the file's bytes differ from the held film's while
  // its packets stay the same.
  const onCanvas = await ffmpeg('-i input -map 0 -c copy -movflags +faststart', 'film.mov', held);
  // Same name but another tone, so a match by name alone would wrongly take it for the held film.
  const newTake = await countingFilm('film.mov', { sound: 'sine=f=880' });
  const processFiles = vi.fn();
  const arrive = (film: File) =>
    processCanvasImportEntries({
      entries: [{ nodeId: 'film' }],
      heldFiles: [held],
      fetchFiles: async () => ({
        files: [new File([film], 'film.mov', { type: 'video/quicktime' })],
        failures: [],
      }),
      processFiles,
      notify() {},
    });
  await arrive(onCanvas);
  expect(processFiles).not.toHaveBeenCalled();
  await arrive(newTake);
  // The count includes the first arrival, so this single call belongs to the new take.
  expect(processFiles).toHaveBeenCalledOnce();
});

test('an import dialog tells of a failed listing, and imports nothing once it was closed', async () => {
  const { bridge, nextCall } = waitingBridge();
  const [onFilesSelected, onOpenChange] = [vi.fn(), vi.fn()];
  const dialog = (open: boolean) => (
    <CanvasImportDialog
      bridge={bridge}
      open={open}
      onFilesSelected={onFilesSelected}
      onOpenChange={onOpenChange}
    />
  );
  const view = await render(dialog(true));
  await text('加载中…').toBeVisible();
  (await nextCall())?.reject(new Error('gone'));
  await expect.poll(toasts).toEqual(['素材列表读取失败']);
  await text('未能读取列表，请关闭后重试').toBeVisible();

  // Closing and reopening makes the dialog ask for the list afresh; the next queued call is that
  // second listing.
  await view.rerender(dialog(false));
  await view.rerender(dialog(true));
  // The empty name is deliberate: the item has to appear under the fallback 未命名素材.
  (await nextCall())?.resolve({ items: [{ nodeId: 'a', name: '', kind: 'image' }] });
  await page.getByRole('checkbox', { name: '未命名素材' }).click();
  await button('导入 1').click();
  // A click beside the dialog.
  await userEvent.click(document.querySelector('.cx-scrim') as Element, { position: { x: 5, y: 5 } });
  // The download is still unanswered, so the import is under way, and a click on the scrim must
  // not close the dialog.
  await expect.element(button('正在导入…')).toBeDisabled();
  expect(onOpenChange).not.toHaveBeenCalled();
  await button('取消').click();
  // The bytes arrive only after the cancel. The open prop is still true, since onOpenChange is a
  // mock, so the cancel itself has to discard them.
  (await nextCall())?.resolve({ bytes: new ArrayBuffer(1), filename: 'a.png', mimeType: 'image/png' });
  // Gives the answer's continuations a frame to run. Without it the next check could pass merely
  // because nothing had happened yet.
  await new Promise(requestAnimationFrame);
  expect(onFilesSelected).not.toHaveBeenCalled();
});

test('sounds outlive a failed page and a failed save, and a preview stops with its list', async () => {
  const { bridge, nextCall } = waitingBridge();
  const tab = (name: string) => page.getByRole('tab', { name }).click();
  // play is replaced and only records its element, while pause is watched but still runs.
  const play = vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue();
  const pause = vi.spyOn(HTMLMediaElement.prototype, 'pause');
  const previewUrl = URL.createObjectURL(await ffmpeg('-f lavfi -i sine=d=0.1', 'tone.wav'));
  // afterEach does not touch saved sounds, so they are cleared here, before the panel can read
  // them.
  await editorStorage.clearSavedSounds();
  await show(<SoundsPanel bridge={bridge} />);
  await text('正在加载音效…').toBeVisible();
  (await nextCall())?.reject(new Error('gone'));
  await text(/暂时不可用/).toBeVisible();
  await tab('已收藏');
  // Coming back to the tab requests the failed page again, and the next answer is for that
  // request.
  await tab('音效');
  const results = ['叮', '咚'].map((name, id) => ({ id, name, previewUrl, duration: 1, tags: [] }));
  (await nextCall())?.resolve({ results, next: null, count: 2 });

  await button('收藏音效').first().click();
  // Waits for the first save to show. From then on just one button is called 收藏音效, so the next
  // click needs no first().
  await expect.element(button('从收藏移除')).toBeVisible();
  vi.spyOn(editorStorage, 'saveSoundEffect').mockRejectedValueOnce(new Error('磁盘已满'));
  await button('收藏音效').click();
  await button('叮').click();
  await button('咚').click();
  await tab('已收藏');
  // Each preview that was started has been paused, in the same order: 叮 and 咚 are both silent once
  // the list is gone.
  expect([play.mock.contexts.length, pause.mock.contexts]).toEqual([2, play.mock.contexts]);
  await text('错误：磁盘已满').toBeVisible();
  await button('从收藏移除').click();
  await text('错误：磁盘已满').not.toBeInTheDocument();
});

test('a sticker whose picture failed to load is tried again', async () => {
  // The first URL holds no picture and the second does. The id is the same in both loads, so a
  // remembered failure would make the second one fail too.
  vi.spyOn(flagsProvider, 'resolveUrl').mockReturnValueOnce('data:,').mockReturnValue(BLANK_STICKER_IMAGE);
  await expect(loadStickerImage({ stickerId: 'flags:JP' })).rejects.toThrow('贴纸加载失败');
  expect(await loadStickerImage({ stickerId: 'flags:JP' })).toMatchObject({ width: 1 });
});
