/*
 * Follows one song through the music workbench, from its order through a killed process and a full
 * disk to a stored file, and then makes a faster remix of a part of it. Progress is read straight
 * from the IndexedDB records, and the count of sandbox tasks shows what was paid for. The second
 * test continues in the workbench that the first leaves open and counts on its finished song.
 */
import { execFileSync } from 'node:child_process';
import { expect, test } from 'vitest';
import type { MusicWork } from '@/workbenches/music/model/musicWork';
import {
  button,
  clearFaults,
  fillDisk,
  isOnDisk,
  logIn,
  menuRow,
  newProject,
  openProject,
  patience,
  sandboxTasks,
  setFault,
} from './steps';
import { openStudio } from './studio';

const studio = await openStudio();

/** The library's records, as the disk holds them. */
const library = (): Promise<MusicWork[]> =>
  studio.page.evaluate(
    () =>
      new Promise((resolve, reject) => {
        // Opened without a version number, the database keeps the version that it has, and no
        // upgrade is started.
        const opening = indexedDB.open('OrvexaMusicDB');
        opening.onerror = () => reject(opening.error);
        opening.onsuccess = () => {
          const database = opening.result;
          const reading = database.transaction('songs').objectStore('songs').getAll();
          reading.onsuccess = () => {
            // A connection left open would block a later upgrade or deletion of the database.
            database.close();
            resolve(reading.result);
          };
        };
      }),
  );

const fill = (name: string, text: string) =>
  studio.page.getByRole('textbox', { name, exact: true }).fill(text);

test('a song outlives a kill after its order, and a full disk: it is paid once, and comes whole', async () => {
  const { page } = studio;
  await logIn(studio);
  await newProject(studio, '歌');
  await page.locator('.react-flow__pane').dblclick({ position: { x: 500, y: 300 } });
  await menuRow(studio, '音乐工作台').click();
  // The console makes way, for it has nothing to do with songs.
  await button(studio, '展开中控台').waitFor();
  await page.getByTitle('双击打开音乐工作台').dblclick({ position: { x: 40, y: 80 } });
  await button(studio, '跳过').click();
  await fill('音乐描述', '雨后的江南，97 BPM');
  await fill('歌词', '[主歌]\n青石板路湿了又干');
  await fill('歌名', '雨巷');
  // The fault stands before the order is placed, so the song cannot be fetched in the moment
  // between the order and the kill.
  await setFault(studio, { kind: 'status', status: 503, path: '/runninghub/v1/tasks' });
  await button(studio, '开始创作').click();
  await expect.poll(async () => (await library())[0]?.job?.steps[0]?.taskId, patience).toBeTruthy();
  // The canvas node has to be on disk as well, or there would be nothing to double-click after the
  // restart.
  await expect.poll(() => isOnDisk(studio, '"nodeKind":"music"'), patience).toBe(true);
  // The page goes with its window.
  await page.goto('about:blank');
  await studio.restart('SIGKILL');
  // The disk is filled while the fault still holds. If the fault went first, the song could be
  // stored before the space ran out.
  const freeDisk = await fillDisk(studio);
  await clearFaults(studio);
  await openProject(studio, '歌');
  await page.getByTitle('双击打开音乐工作台').dblclick({ position: { x: 40, y: 80 } });
  await page.getByText('已生成，暂时无法取回').waitFor(patience);
  await freeDisk();
  // Nothing is pressed after the space is freed, so the workbench has to fetch the song by itself.
  await expect.poll(async () => (await library())[0]?.status, { timeout: 60_000 }).toBe('done');
  expect(await sandboxTasks(studio)).toHaveLength(1);
  const [finished] = await library();
  expect(finished).toMatchObject({ title: '雨巷', bpm: 97 });
  expect(finished?.audio?.assetUrl).toMatch(/^asset:/);
});

test('a stretch of a song is remixed at the promised speed, and a double click pays once', async () => {
  const { page } = studio;
  await button(studio, '改编音乐').click();
  await button(studio, '裁剪').click();
  const end = page.getByRole('slider', { name: '选段结束' });
  // End goes to the far end of the song, and the step back makes the stretch shorter than the
  // whole.
  await end.press('End');
  await end.press('Shift+ArrowLeft');
  const length = Number(await end.getAttribute('aria-valuenow'));
  await button(studio, '确定截取').click();
  await button(studio, '目标速度').click();
  await page.getByRole('menuitemradio', { name: '轻快 110–140 BPM' }).click();
  // The slow end of the range is the target: 110 / 97 is 1.134, shown as 1.13.
  await page.getByText('97 → 110 BPM（×1.13），生成后变速不变调。').waitFor();
  await button(studio, '开始改编').dblclick();
  const remixes = async () => (await library()).filter(({ kind }) => kind === 'remix');
  await expect.poll(async () => (await remixes())[0]?.status, { timeout: 60_000 }).toBe('done');
  expect(await remixes()).toHaveLength(1);
  // One task is the song of the first test and the other is this remix.
  expect(await sandboxTasks(studio)).toHaveLength(2);
  const [remix] = await remixes();
  const format = ['-v', 'error', '-show_entries', 'format=duration', '-of', 'csv=p=0'];
  const seconds = Number(execFileSync('ffprobe', [...format, remix?.audio?.localFilePath ?? '']));
  // Faster music is shorter: a stretch of 60 seconds would last 52.9. With no decimal places the
  // check allows less than half a second of difference.
  expect(seconds).toBeCloseTo((length * 97) / 110, 0);

  await page.getByRole('article', { name: remix?.title }).getByText('改编', { exact: true }).click();
  await button(studio, '插入画布').click();
  await button(studio, '插入').click();
  await page.getByText('已作为音频节点插入画布').waitFor();
  await button(studio, '关闭音乐工作台').click();
  await page
    .locator('.react-flow__node')
    .nth(1)
    .getByText(remix?.title ?? '')
    .first()
    .waitFor();
});
