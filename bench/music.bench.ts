/** The music workbench with 2,000 songs against the same with 20: opening it, and scrolling its library. */

import { runFfmpeg } from '@sandbox/media/ffmpeg';
import { keep } from '@tests/journeys/mediaFiles';
import { button, menuRow, newProject } from '@tests/journeys/steps';
import type { Page } from 'playwright';
import type { MusicWork } from '@/workbenches/music/model/musicWork';
import { compareTimes } from './measure';
import { startStudio } from './studio';

/**
 * Installed in each page before its own scripts run, as helpers that later evaluate calls use by
 * name. The store helper resolves when its transaction is complete and closes its connection, so a
 * fill is finished when its promise is. The scroll makes 160 moves: 20 steps of 25 pixels down, 20
 * up, four times over. It therefore covers 500 pixels, the least that the list must have to
 * scroll.
 */
const pageScript = `
const nextFrame = () => new Promise(requestAnimationFrame);
const shown = async find => { for (;;) { const found = find(); if (found) return found; await nextFrame(); } };
const press = async text => (await shown(() => [...document.querySelectorAll('button')].find(({ textContent }) => textContent === text))).click();
const firstSong = () => document.querySelector('[role=dialog][aria-label=音乐工作台] article');
const withSongs = (mode, work) => new Promise((resolve, reject) => {
  const opening = indexedDB.open('OrvexaMusicDB', 1);
  opening.onupgradeneeded = () => opening.result.createObjectStore('songs', { keyPath: 'id' });
  opening.onerror = reject;
  opening.onsuccess = () => {
    const using = opening.result.transaction('songs', mode);
    const request = work(using.objectStore('songs'));
    using.oncomplete = () => { opening.result.close(); resolve(request?.result); };
  };
});
globalThis.benchMusic = {
  fill: songs => withSongs('readwrite', store => { for (const song of songs) store.put(song); }),
  /** From the click to the end of the first frame that holds songs. */
  async open() {
    const start = performance.now();
    await press('打开');
    await shown(firstSong);
    await nextFrame();
    await new Promise(resolve => setTimeout(resolve));
    return performance.now() - start;
  },
  /** Takes a song as a remix's reference, which starts its analysis, and shows the library again. */
  async analyze(title) {
    const remix = [...document.querySelector('[role=dialog] article[aria-label="' + title + '"]').querySelectorAll('button')];
    remix.find(({ textContent }) => textContent === '改编音乐').click();
    await press('音乐库');
  },
  async analyzed(id) {
    while ((await withSongs('readonly', store => store.get(id))).bpm === undefined) await nextFrame();
  },
  /** Down and up again, a step in every frame. */
  async scroll() {
    const list = await shown(() => firstSong()?.closest('[data-index]').parentElement.parentElement);
    if (list.scrollHeight - list.clientHeight < 500) throw new Error('The list is too short to scroll.');
    const start = performance.now();
    for (let move = 0; move < 160; move++) {
      list.scrollTop += move % 40 < 20 ? 25 : -25;
      await nextFrame();
    }
    return performance.now() - start;
  },
};`;

const studio = await startStudio();
try {
  // A 110 Hz tone that starts anew every half second and fades, which makes 120 beats a minute for
  // 360 seconds. The comma inside mod needs its backslash, because a bare one would end the
  // filter.
  const beat = 'aevalsrc=sin(2*PI*110*t)*exp(-20*mod(t\\,0.5)):d=360';
  const sound = await runFfmpeg(['-f', 'lavfi', '-i', beat, '-b:a', '192k'], 'song.mp3');
  // All songs share this one file, whose length agrees with the durationSec of 360 below.
  const { url } = await keep(studio, 'song.mp3', sound);

  // The records carry no bpm. That is how the page script can tell when a song's analysis is done:
  // it waits until the field appears.
  const songs = (count: number): MusicWork[] =>
    Array.from({ length: count }, (_, at) => ({
      id: `song_${at}`,
      status: 'done',
      // The first are the newest, so they stand on top.
      createdAt: 1.7e12 - at,
      cover: {
        motif: ['vinyl', 'wave', 'bars', 'sun', 'hills', 'dots'][at % 6] ?? '',
        seed: at,
        palette: at,
      },
      kind: 'create',
      title: `第 ${at} 首`,
      instrumental: false,
      engine: 'minimax-2.6',
      prompt: '雨后的江南古镇',
      style: '国风、古筝',
      lyrics: '[主歌]\n青石板路湿了又干\n'.repeat(20),
      audio: { assetUrl: url },
      durationSec: 360,
    }));

  // Prepares a page with its songs and ends with the workbench closed, as the timed openings
  // expect to find it.
  async function openWith(count: number): Promise<Page> {
    const page = await studio.browser.newPage({ viewport: { width: 1400, height: 900 } });
    await page.addInitScript(pageScript);
    await page.goto(await studio.host.address());
    // IndexedDB belongs to an origin, so the page has to be loaded first. The songs are in place
    // before the workbench opens for the first time.
    await page.evaluate(`benchMusic.fill(${JSON.stringify(songs(count))})`);
    await newProject({ page }, `${count} 首`);
    await page.locator('.react-flow__pane').dblclick({ position: { x: 500, y: 300 } });
    await menuRow({ page }, '音乐工作台').click();
    // An opening that isn't timed. It brings up something to skip, which is dismissed here so that
    // it doesn't stand in the way of the measured ones.
    await page.evaluate('benchMusic.open()');
    await button({ page }, '跳过').click();
    await button({ page }, '关闭音乐工作台').click();
    return page;
  }

  // Each page has a context and thus a database of its own; in a common one the 20 songs would
  // replace the first of the 2,000, as their ids are the same.
  const [many, few] = [await openWith(2000), await openWith(20)];
  // Returns the measure for one page. The page comes to the front first, since a browser may hold
  // back animation frames in the background and the script waits for them. Closing the workbench
  // again is not part of the time.
  const timeOpening = (page: Page) => async () => {
    await page.bringToFront();
    const time = await page.evaluate<number>('benchMusic.open()');
    await button({ page }, '关闭音乐工作台').click();
    return time;
  };
  const limits = { reference: 'the same with 20', limit: 1.25 };
  await compareTimes({
    ...limits,
    name: 'music: opening with 2,000 songs',
    ours: timeOpening(many),
    theirs: timeOpening(few),
    rounds: 25,
  });

  // Opens both workbenches for good and turns them to the library, because the scroll script looks
  // for its list in the open dialog.
  for (const page of [many, few]) {
    await page.bringToFront();
    await page.evaluate('benchMusic.open()');
    await button({ page }, '音乐库').click();
  }
  const timeScrolling = (page: Page) => async () => {
    await page.bringToFront();
    return page.evaluate<number>('benchMusic.scroll()');
  };
  await compareTimes({
    ...limits,
    name: 'music: scrolling 2,000 songs',
    ours: timeScrolling(many),
    theirs: timeScrolling(few),
    rounds: 5,
  });

  // Each run needs a song that hasn't been analysed yet: one that has its bpm would no longer show
  // when the new analysis ends. The warm-up and five rounds take songs 0 to 5, which are the
  // newest and so stand at the top, where the script can find their cards.
  let analyzed = 0;
  await compareTimes({
    ...limits,
    name: 'music: scrolling 2,000 songs while one of six minutes is analysed',
    // The analysis starts before the scroll, and its end is awaited after the time is taken.
    // Without that wait it could run on into the reference's turn and slow it down, too. The
    // reference scrolls its 20 songs with no analysis of its own, so the ratio holds the cost of
    // both the longer list and the analysis.
    async ours() {
      const at = analyzed++;
      await many.bringToFront();
      await many.evaluate(`benchMusic.analyze('第 ${at} 首')`);
      const time = await many.evaluate<number>('benchMusic.scroll()');
      await many.evaluate(`benchMusic.analyzed('song_${at}')`);
      return time;
    },
    theirs: timeScrolling(few),
    rounds: 5,
  });
} finally {
  await studio.stop();
}
