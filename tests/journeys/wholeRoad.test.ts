import { execFileSync } from 'node:child_process';
import { expect, test } from 'vitest';
import { chooseAssetTab, closeCut, cutPanel, openCut, readCut, requestExport } from './cutSteps';
import { logIn, newProject, nodeOnCanvas, pressRun, readDocument, screenshot } from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { page } = studio;
const bar = page.getByRole('region', { name: '中控台' });
const slowly = { timeout: 90_000 };
const nodeAt = async (place: number) => (await readDocument(studio)).nodes[place];

async function chooseMode(name: string) {
  await bar.locator('[data-menu="mode"]').click();
  await page.getByRole('menuitemradio', { name }).click();
}

async function make(medium: 'video' | 'audio', words: string) {
  const place = (await readDocument(studio)).nodes.length;
  await bar.locator('[contenteditable="true"]').click();
  await page.keyboard.press('ControlOrMeta+a');
  await page.keyboard.insertText(words);
  await pressRun(studio);
  await expect.poll(async () => (await nodeAt(place))?.data[medium], slowly).toMatch(/^asset:/);
  await page.locator('.react-flow__pane').click({ position: { x: 120, y: 30 } });
}

test('two clips and a speech from prompts become a film with a transition and captions', {
  timeout: 300_000,
}, async () => {
  await logIn(studio);
  await newProject(studio, '海边的一天');
  await chooseMode('视频');
  await make('video', '清晨的海面，镜头缓缓推进');
  await make('video', '黄昏的码头，船慢慢靠岸');
  await chooseMode('音频');
  await bar.locator('[data-menu="model"]').click();
  await page.getByRole('menuitem', { name: /^语音合成/ }).click();
  await page.getByRole('menuitemradio', { name: /^MiniMax 语音 HD/ }).click();
  await make('audio', '海边的风很大，远处有一条船正慢慢驶过。');

  const editor = await openCut(studio);
  const panel = cutPanel(editor, '素材面板');
  const cards = panel.getByRole('figure');
  const add = (card: typeof cards) => card.getByRole('button', { name: '添加到时间线' }).click();
  const tracks = async () => (await readCut(editor)).tracks;
  await panel.getByRole('button', { name: '导入', exact: true }).click();
  await editor.getByRole('menuitem', { name: '从画布' }).click();
  for (const place of [0, 1, 2]) await editor.getByRole('dialog').getByRole('checkbox').nth(place).click();
  await editor.getByRole('button', { name: '导入 3' }).click();
  await editor.getByRole('dialog').waitFor({ state: 'detached' });
  await expect.poll(() => cards.count()).toBe(3);
  const films = cards.filter({ hasText: '.mp4' });
  await add(films.first());
  await add(films.last());
  await add(cards.filter({ hasNotText: '.mp4' }));
  await expect.poll(async () => (await tracks()).main.elements).toHaveLength(2);

  await chooseAssetTab(editor, '字幕');
  await panel.getByRole('button', { name: '智能识别' }).click();
  await panel.getByRole('button', { name: '生成字幕' }).click();
  await expect.poll(async () => (await tracks()).overlay, slowly).toMatchObject([{ type: 'text' }]);

  await chooseAssetTab(editor, '转场');
  const seam = (await tracks()).main.elements[1]?.startTime ?? 0;
  const seek = (time: number) => editor.evaluate(time => TavrelCut?.editor.playback.seek({ time }), time);
  await seek(seam);
  await add(panel.getByRole('figure', { name: '叠化', exact: true }));
  await expect.poll(async () => (await tracks()).main.transitions).toHaveLength(1);
  await seek(Math.round(seam / 3));
  await chooseAssetTab(editor, '素材');

  await requestExport(studio);
  const dialog = editor.getByRole('dialog', { name: '导出项目' });
  await dialog.getByRole('button', { name: '导出', exact: true }).click();
  await dialog.waitFor({ state: 'detached', timeout: 180_000 });
  await screenshot(studio, 'whole-road');
  await closeCut(studio);

  const film = await nodeAt(3);
  const facts = execFileSync('ffprobe', [
    '-v',
    'error',
    '-show_entries',
    'stream=codec_type:format=duration',
    '-of',
    'json',
    String(film?.data.localFilePath),
  ]);
  const { streams, format } = JSON.parse(String(facts));
  expect(streams).toMatchObject([{ codec_type: 'video' }, { codec_type: 'audio' }]);
  expect(Number(format.duration)).toBeCloseTo((2 * seam) / 120_000, 0);
  const shown = nodeOnCanvas(studio, String(film?.id));
  await shown.hover();
  await shown.getByRole('button', { name: '播放', exact: true }).click();
  await expect
    .poll(() => shown.locator('video').evaluate((video: HTMLVideoElement) => video.currentTime))
    .toBeGreaterThan(0);
});
