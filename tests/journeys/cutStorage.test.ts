/*
 * Takes a cut through saving and loading in one shared studio: closed and then killed, with writes
 * that abort, from a second window, from an older version and from a version that can't be loaded.
 * Edits and faults are made inside the editor's frame, and `readCut` or the visible messages tell
 * what came of them. The order of the tests matters: later ones start from the editor that earlier
 * ones left open, and the clips that the splits add on the main track carry over.
 */
import { audioClip, imageClip, seconds, track, videoClip } from '@tests/builders/cut';
import type { Frame } from 'playwright';
import { expect, test } from 'vitest';
import { closeCut, cutFrame, cutToast, openCut, openCutWith, readCut } from './cutSteps';
import { newFilm, newPicture, newSound } from './mediaFiles';
import { button, goHome, openProject, screenshot, switchTheme } from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const [film, picture, sound] = await Promise.all([
  newFilm(studio, '浪'),
  newPicture(studio, '海边'),
  newSound(studio, '旁白'),
]);

/**
 * The left part keeps the id `a`, so the clip can be split again further left: first at 2 s, in a
 * later test at 1 s.
 */
const splitFirstClip = (editor: Frame, splitTime: number) =>
  editor.evaluate(
    splitTime =>
      TavrelCut?.editor.timeline.splitElements({
        elements: [{ trackId: 'main', elementId: 'a' }],
        splitTime,
      }),
    splitTime,
  );

test('a cut that is closed right after an edit is whole after the studio was killed', async () => {
  let editor = await openCutWith(studio, {
    media: { film, picture, sound },
    main: [videoClip('a', { length: 3 }), imageClip('b', { at: 3 })],
    audio: [track('voice', [audioClip('c', { length: 2 })])],
  });
  // Only the close can save the edit.
  await editor.evaluate(() => TavrelCut?.editor.save.stop());
  await splitFirstClip(editor, seconds(2));
  const before = await readCut(editor);
  await closeCut(studio);
  // SIGKILL leaves the process no chance to write on its way out, so what is read next was stored
  // by the time the close had finished.
  await studio.restart('SIGKILL');
  await openProject(studio, '成片');
  editor = await openCut(studio);

  const after = await readCut(editor);
  expect(after.tracks.main.elements).toHaveLength(3);
  // `before` was read with the split still undoable, but a reopened cut starts without a history,
  // hence the override.
  expect(after).toMatchObject({ ...before, canUndo: false });
  expect(after.assets).toMatchObject([{ id: 'film', hasAudio: true }, { width: 640 }, { type: 'audio' }]);
  // Decoding the file shows that its bytes came through, not just the facts about it. The context
  // is only needed for `decodeAudioData` and renders nothing.
  const heardSeconds = await editor.evaluate(async () => {
    const bytes = await TavrelCut?.editor.media.getAsset({ id: 'film' })?.file.arrayBuffer();
    return bytes && (await new OfflineAudioContext(1, 1, 48_000).decodeAudioData(bytes)).duration;
  });
  expect(heardSeconds).toBeCloseTo(3, 0);
});

test('a failed save is shown, keeps the editor open, and is tried again', async () => {
  await closeCut(studio);
  const editor = await openCut(studio);
  // Each put succeeds and then takes its whole transaction down, so the failure only shows to code
  // that waits for the transaction. The handle keeps the original `put` in the page for putting it
  // back.
  const working = await editor.evaluateHandle(() => {
    const { put } = IDBObjectStore.prototype;
    IDBObjectStore.prototype.put = function (value) {
      const request = put.call(this, value);
      request.addEventListener('success', () => this.transaction.abort());
      return request;
    };
    return put;
  });
  await splitFirstClip(editor, seconds(1));
  await cutToast(editor, '剪辑保存失败').waitFor();
  await screenshot(studio, 'cut-save-failed');
  await button(studio, '关闭剪辑工作台').click();
  await button(studio, '留在剪辑').click();
  // No further edit follows, so the message that the cut is saved must come from a repeated
  // attempt. `void` keeps the prototype from being sent back as the result.
  await working.evaluate(put => void Object.assign(IDBObjectStore.prototype, { put }));
  await cutToast(editor, '剪辑已保存').waitFor();
});

// Each would store its whole cut over the other's.
test('a second window on the project is not offered the cut', async () => {
  const second = { page: await studio.context.newPage() };
  await second.page.goto(await studio.host.address());
  // It goes after a few seconds, which a busy machine may need for the canvas.
  const told = second.page.getByText('该项目已在另一个标签页打开，此处为只读').first().waitFor();
  await Promise.all([told, openProject(second, '成片')]);
  // `count` doesn't wait, so a button known to be there is awaited first. Otherwise 0 could just
  // mean that nothing is drawn yet.
  await button(second, '系统设置').waitFor();
  expect(await button(second, '剪辑').count()).toBe(0);
  await second.page.close();
});

test('an older cut tells that it is being updated', async () => {
  // The dialog may come and go between two looks from outside.
  await studio.page.addInitScript(() => {
    new MutationObserver(() => {
      if (document.body?.textContent.includes('正在将「成片」从 v30 升级'))
        document.body.dataset.updated = 'told';
    }).observe(document, { subtree: true, childList: true });
  });
  const editor = await cutFrame(studio);
  await editor.evaluate(async () => {
    if (!TavrelCut) return;
    const { editor, storage } = TavrelCut;
    // Saving is stopped and flushed first, so that no save of the running editor replaces the
    // version written below.
    editor.save.stop();
    await editor.save.flush();
    await storage.saveProject({ project: { ...editor.project.getActive(), version: 30 } });
    // The timeout lets `evaluate` return before the reload destroys the context it runs in.
    setTimeout(() => location.reload());
  });
  await editor.locator('body[data-updated]').waitFor({ state: 'attached' });
  // Three clips from the first test and one more from the split at 1 s in the second.
  expect((await readCut(await cutFrame(studio))).tracks.main.elements).toHaveLength(4);
});

test('a damaged cut is reported, and the settings count its media', async () => {
  const editor = await cutFrame(studio);
  await editor.evaluate(async () => {
    if (!TavrelCut) return;
    const { editor, storage } = TavrelCut;
    editor.save.stop();
    await editor.save.flush();
    // No step starts from this version.
    await storage.saveProject({ project: { ...editor.project.getActive(), version: 30.5 } });
    setTimeout(() => location.reload());
  });
  await editor.getByText('剪辑工程载入失败，数据可能已损坏：').waitFor();
  await switchTheme(studio, 'light');
  await screenshot(studio, 'cut-damaged');
  await closeCut(studio);
  await goHome(studio);
  await button(studio, '设置').click();
  await button(studio, '存储路径').click();
  await studio.page.getByText('（1 个工程）').scrollIntoViewIfNeeded();
  await screenshot(studio, 'cut-media-usage');
});
