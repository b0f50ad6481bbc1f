/*
 * Drives the console of one running studio and compares what is picked there with the request that
 * the services receive. The helpers walk the menus, fill the prompt, press the run button, wait
 * for a stored result and hand back the body of the latest task for the assertions. The studio and
 * its login are shared, and choices made in the console carry over from one step to the next, so
 * the tests depend on the order in which they stand. The lip-sync tests begin from a film and a
 * sound that are both selected on the canvas.
 */
import { practiceKey } from '@sandbox/site/state';
import { node } from '@tests/builders/canvas';
import { beforeAll, expect, test } from 'vitest';
import { newFilm, newSound } from './mediaFiles';
import {
  button,
  goHome,
  logIn,
  newProject,
  nodeOnCanvas,
  openProject,
  openProjectWith,
  patience,
  pressRun,
  readDocument,
  sandboxTasks,
} from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const bar = () => studio.page.getByRole('region', { name: '中控台' });
const params = () => bar().getByTitle('参数设置');
const price = () => bar().getByText(/^¥\d/).first().textContent();

beforeAll(() => logIn(studio));

/** Opens a menu of the control row, and follows the path through it. */
async function choose(menu: 'api' | 'mode' | 'model', ...path: string[]) {
  await bar().locator(`[data-menu="${menu}"]`).click();
  for (const [depth, name] of path.entries()) {
    // The last name of a path is the choice itself and has the radio role, while the names before
    // it open submenus. With 'Vidu', 'Vidu Q3 Pro' the first click looks for a menuitem and the
    // second for a menuitemradio. The pattern wants a space or the end after the name, so a longer
    // word with the same beginning does not match.
    const role = depth < path.length - 1 ? 'menuitem' : 'menuitemradio';
    await studio.page
      .getByRole(role, { name: new RegExp(`^${name}( |$)`) })
      .first()
      .click();
  }
}

async function write(text: string) {
  await bar().locator('[contenteditable="true"]').click();
  await studio.page.keyboard.insertText(text);
}

/** Runs, waits until the result is stored, and answers what the services were asked for. */
async function run(medium: 'video' | 'audio') {
  const results = async () => (await readDocument(studio)).nodes.filter(({ data }) => data.apiModel);
  // The count taken before the run is also the index of the next result: with two results stored,
  // the poll watches index 2. This needs new nodes to come after the old ones in the document.
  const before = (await results()).length;
  await pressRun(studio);
  await expect.poll(async () => (await results())[before]?.data[medium], patience).toMatch(/^asset:/);
  return (await sandboxTasks(studio)).at(-1)?.body;
}

test('model and parameters change the price, outlive a restart and reach the request', async () => {
  await newProject(studio, '短片');
  await write('雨夜的霓虹街道');
  // Read before the mode changes, because the same element shows the price of the video
  // afterwards.
  const ofPicture = await price();
  await choose('mode', '视频');
  await choose('model', 'Vidu', 'Vidu Q3 Pro');
  await expect.poll(price, patience).toBe('¥0.30');
  expect(ofPicture).toBe('¥0.03');
  await params().click();
  await studio.page.getByRole('slider', { name: '时长' }).press('ArrowLeft');
  await button(studio, '9:16').click();
  await button(studio, '1080p').click();
  await expect.poll(price, patience).toBe('¥0.24');

  // The model is not chosen again after the restart, so the q3-pro in the request has to come from
  // what was stored.
  await studio.restart();
  await openProject(studio, '短片');
  expect(await params().textContent()).toMatch(/^9:16 · 1080p · 4s/);
  await write('雨夜的霓虹街道');
  const body = JSON.stringify(await run('video'));
  // The word boundary accepts 4 and "4" as the duration but refuses 40.
  for (const sent of [/q3-pro/, /"9:16"/, /"1080p"/, /"duration":"?4\b/]) expect(body).toMatch(sent);
});

test('speech has the chosen voice', async () => {
  await openProjectWith(studio, { nodes: [] });
  await choose('mode', '音频');
  await choose('model', '语音合成', 'MiniMax 语音 HD');
  await params().click();
  await button(studio, '音色').click();
  await studio.page.keyboard.insertText('纪录片');
  // The wait is set up before the click, since a response that arrives earlier would go unnoticed.
  const sample = studio.page.waitForResponse(/Deep_Voice_Man\.mp3/);
  await button(studio, '试听 低沉男声').click();
  await button(studio, '停止试听').waitFor();
  expect((await sample).ok()).toBe(true);
  // The anchor keeps out the preview button, whose name holds the same voice after another word.
  await studio.page.getByRole('button', { name: /^低沉男声/ }).click();
  await button(studio, '悲伤').click();
  await studio.page.keyboard.press('Escape');
  await write('海边的风很大');
  expect(await run('audio')).toMatchObject({
    text: '海边的风很大',
    extra: { voice_id: 'Deep_Voice_Man', emotion: 'sad' },
  });
});

test('a song has its title and its words', async () => {
  await openProjectWith(studio, { nodes: [] });
  await choose('model', '音乐', 'Suno 音乐');
  await write('海风吹过旧码头');
  await button(studio, '高级').click();
  await button(studio, '自定义').click();
  await bar().getByLabel('标题').fill('码头');
  await bar().getByLabel('风格标签').fill('民谣');
  expect(await run('audio')).toMatchObject({
    prompt: '海风吹过旧码头',
    title: '码头',
    tags: '民谣',
    mv: 'chirp-v4',
  });
});

async function selectBoth() {
  const corner = { position: { x: 12, y: 12 } };
  // The plain click selects the film alone, and Control adds the sound to it. In the other order
  // the selection would be the same, but the first click must be the one without the key.
  await nodeOnCanvas(studio, 'film').click(corner);
  await nodeOnCanvas(studio, 'sound').click({ ...corner, modifiers: ['Control'] });
}

async function selectFilmAndSound() {
  const [film, sound] = await Promise.all([newFilm(studio, '主持人'), newSound(studio, '台词')]);
  const nodes = [
    node('film', { name: '主持人', video: film.url }, { at: [400, 0] }),
    node('sound', { name: '台词', audio: sound.url }, { at: [0, 0] }),
  ];
  const project = await openProjectWith(studio, { nodes });
  await selectBoth();
  return project;
}

test('a film speaks a sound', async () => {
  // No project is opened before these choices. They are made in the one that the previous test
  // left open, and have to hold when the next project opens.
  await choose('mode', '视频');
  await choose('model', '万相', '万相对口型');
  await selectFilmAndSound();
  await bar().getByText('已就绪').waitFor();
  const hosted = expect.stringMatching(/^http/);
  expect(await run('video')).toMatchObject({ video_url: hosted, audio_url: hosted });
});

test('the older gateway asks for its key before anything happens, and then a chosen face speaks', async () => {
  await openProjectWith(studio, { nodes: [] });
  await choose('api', '旧版');
  await button(studio, '切换').click();
  await choose('model', '可灵', '可灵 2.6');
  await write('海边的猫');
  const paidBefore = await sandboxTasks(studio);
  // Pressed directly and not through run, which would wait for a result that must not come.
  await button(studio, '生成').click();
  await button(studio, '去设置').click();
  await studio.page.getByRole('dialog', { name: '设置' }).waitFor();
  expect((await readDocument(studio)).nodes).toEqual([]);
  expect(await sandboxTasks(studio)).toEqual(paidBefore);
  await studio.page.getByPlaceholder('请输入 API Key').fill(practiceKey);
  await button(studio, '保存 Key').click();
  await expect
    .poll(() => studio.page.evaluate(() => TavrelDeveloper?.apiConfig().tavrelApiKey), patience)
    .toBe(practiceKey);
  await studio.page.keyboard.press('Escape');

  await choose('model', 'Kling Advanced Lip Sync');
  // The name of the project is kept, because the test leaves it and opens it again further down.
  const project = await selectFilmAndSound();
  await button(studio, '识别人脸').click();
  await button(studio, '人脸 2').click();
  // The faces were paid for, and stay with their film.
  await goHome(studio);
  await openProject(studio, project);
  await selectBoth();
  await params().click();
  // The field takes seconds and the request carries milliseconds, so 0.5 becomes 500. The face
  // labelled 2 travels as face_id '1'.
  await studio.page.getByRole('spinbutton', { name: '裁剪开始' }).fill('0.5');
  await studio.page.keyboard.press('Escape');
  expect(await run('video')).toMatchObject({
    face_choose: [{ face_id: '1', sound_file: expect.stringMatching(/^http/), sound_start_time: 500 }],
  });
  await bar().getByText('对口型视频已生成并回写到画布。').waitFor();
});
