/** What users make for one another: recipes, shared prompts, and works of strangers. */
import { connect, node } from '@tests/builders/canvas';
import { beforeAll, expect, test } from 'vitest';
import { newPicture } from './mediaFiles';
import {
  button,
  clearFaults,
  goHome,
  logIn,
  menuRow,
  newProject,
  nodeOnCanvas,
  openProjectWith,
  patience,
  pressRun,
  readDocument,
  sandboxRequests,
  screenshot,
  setFault,
  submitLogin,
} from './steps';
import { openStudio, type Studio } from './studio';

const studio = await openStudio();
const { page } = studio;

/**
 * Playwright looks a locator up anew on each use, so one made here still works after its dialog
 * has been closed and opened again.
 */
const dialog = (name: string) => page.getByRole('dialog', { name });

/**
 * Needs an open project, since the recipe's nodes are put into it. It returns right after the last
 * click, so callers have to poll the document until the nodes have arrived.
 */
async function takeRecipe(name: string) {
  await button(studio, '资产库').click();
  await dialog('资产管理')
    .getByRole('button', { name: /资产配方/ })
    .click();
  await dialog('资产管理').getByRole('listitem', { name }).click();
  await dialog('配方详情').getByText('工作流预览').waitFor();
  await screenshot(studio, 'recipe-detail');
  await dialog('配方详情').getByRole('button', { name: '使用该配方' }).click();
}

/**
 * Takes the studio as an argument because the second user searches in a page of her own, while the
 * module's `page` stays with the first. It doesn't wait for results.
 */
async function searchPlaza({ page: on }: Studio, text: string) {
  await on.getByPlaceholder('搜索提示词模版 / 作者 / 标签…').fill(text);
  await on.keyboard.press('Enter');
}

beforeAll(async () => {
  await fetch(`${studio.sandbox.address}/_sandbox/plaza?works=40`, { method: 'POST' });
  await logIn(studio);
});

test('a recipe takes a result and what fed it into another project, without a network', async () => {
  const [sketch, result] = await Promise.all([newPicture(studio, '草图'), newPicture(studio, '成图')]);
  // One object goes into the node and is expected again in its copy, so a setting that the recipe
  // loses on the way fails the comparison.
  const made = { apiModel: 'gpt-image-2', taskType: 'I2I', quality: '2k', aspectRatio: '16:9' };
  await openProjectWith(studio, {
    nodes: [
      node('sketch', { image: sketch.url }, { at: [-500, 0] }),
      node('result', { ...made, image: result.url, prompt: '照草图上色', status: 'success' }),
    ],
    connections: [connect('sketch', 'result')],
  });
  await nodeOnCanvas(studio, 'result').click({ button: 'right', position: { x: 40, y: 20 } });
  await menuRow(studio, '保存到资产库').click();
  await page.getByLabel('资产名称').fill('上色配方');
  await button(studio, '确认保存').click();
  await page.getByText('已加入资产配方').waitFor();

  await goHome(studio);
  await newProject(studio, '另一个项目');
  // Set once the new project is open and lifted only when both nodes are there, so the whole use
  // of the recipe falls within the fault.
  await setFault(studio, { kind: 'refuse', path: '/' });
  await takeRecipe('上色配方');
  // The project was empty, so the two nodes are the result and the sketch that was connected to
  // it.
  await expect.poll(async () => (await readDocument(studio)).nodes.length, patience).toBe(2);
  await clearFaults(studio);
  const { nodes, connections } = await readDocument(studio);
  // The copies are not looked up by their old ids. The sketch was given no prompt, so the node
  // that has one is the result. Its picture must be an `asset:` reference.
  expect(nodes.find(({ data }) => 'prompt' in data && data.prompt)?.data).toMatchObject({
    ...made,
    prompt: '照草图上色',
    image: expect.stringMatching(/^asset:/),
  });
  expect(connections).toHaveLength(1);
  await screenshot(studio, 'recipe-used');
});

test('a result is shared with all that it was made with, and used again by its finder', async () => {
  const picture = await newPicture(studio, '灯塔');
  await openProjectWith(studio, {
    nodes: [
      node('made', {
        apiModel: 'gpt-image-2',
        taskType: 'T2I',
        image: picture.url,
        prompt: '雾里的灯塔',
        status: 'success',
      }),
    ],
  });
  await nodeOnCanvas(studio, 'made').click({ button: 'right', position: { x: 40, y: 20 } });
  await menuRow(studio, '分享到广场（免费）').click();
  const publishing = dialog('分享到广场（免费）');
  await publishing.getByLabel('标题').fill('雾中灯塔');
  await publishing.getByLabel('分类').click();
  await page.getByPlaceholder('搜索分类…').fill('自');
  // By the row that holds it to its own.
  for (const key of ['ArrowDown', 'ArrowDown', 'Enter']) await page.keyboard.press(key);
  await publishing.getByText('场景 / 自然').waitFor();
  // `and` matches only an element that is both focused and labelled 分类: after the choice, the
  // focus has to be back on the field.
  await publishing.locator(':focus').and(publishing.getByLabel('分类')).waitFor();
  const intro = publishing.getByLabel('项目介绍');
  // Typed key by key, because the suggestions belong to the topic being written at the caret, here
  // #夜.
  await intro.pressSequentially('海边拍的 #夜');
  const suggestions = page.getByRole('listbox', { name: '话题联想' });
  // The arrow key and Enter below are meant for the list. Pressed before an option is there, they
  // would go to the text field instead.
  await suggestions.getByRole('option').first().waitFor();
  await screenshot(studio, 'publish-topics');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  // The choice replaces the begun topic and adds a space: #夜 becomes #夜景 with a space after it,
  // ready for the next word.
  await expect.poll(() => intro.inputValue()).toBe('海边拍的 #夜景 ');
  // One undo must take back the completion and leave what was typed by hand. The redo brings the
  // topic back, and the text found on reopening below depends on that.
  await page.keyboard.press('Control+z');
  await expect.poll(() => intro.inputValue()).toBe('海边拍的 #夜');
  await page.keyboard.press('Control+Shift+z');
  await button(studio, '提交审核').click();
  await page.getByText('已提交，等待审核').waitFor();
  await screenshot(studio, 'publish-result');
  await button(studio, '完成').click();
  // The submission is recorded in the node's own data, which is read here from the open project.
  await expect
    .poll(async () => (await readDocument(studio)).nodes[0]?.data)
    .toMatchObject({ mktSubmission: { reviewStatus: 'pending', kind: 'share' } });

  // Whoever corrects a slip finds what he has written.
  await nodeOnCanvas(studio, 'made').click({ button: 'right', position: { x: 40, y: 20 } });
  await menuRow(studio, '分享到广场（免费）').click();
  await expect.poll(() => publishing.getByLabel('标题').inputValue()).toBe('雾中灯塔');
  // The space that the completion had added at the end is gone from what was submitted.
  expect(await intro.inputValue()).toBe('海边拍的 #夜景');
  await publishing.getByText('场景 / 自然').waitFor();
  await button(studio, '取消').click();

  // The work has been waiting for its review until now. This has to come before the search, which
  // expects to find it in the plaza.
  await fetch(`${studio.sandbox.address}/_sandbox/reviews`, { method: 'POST' });
  await button(studio, '创作广场').click();
  await searchPlaza(studio, '雾中灯塔');
  await dialog('创作广场').getByText('雾中灯塔').first().click();
  // Kept before it is used: the recipe saved here, under the work's title, is what the third
  // project takes at the end.
  await button(studio, '加入资产库').click();
  await screenshot(studio, 'plaza-keep');
  await button(studio, '确认保存').click();
  await page.getByText('已加入资产配方').waitFor();
  await button(studio, '直接使用（免费）').click();
  await screenshot(studio, 'plaza-use');
  await button(studio, '填入并打开').click();
  // The shared node is still in this project, so one node from the plaza makes two, and the new
  // one is at index 1. Unlike the recipe's picture in the first test, its image is a web address.
  await expect.poll(async () => (await readDocument(studio)).nodes.length, patience).toBe(2);
  expect((await readDocument(studio)).nodes[1]?.data).toMatchObject({
    fromTemplate: true,
    prompt: '雾里的灯塔',
    image: expect.stringMatching(/^http/),
  });
  await screenshot(studio, 'plaza-used');

  await goHome(studio);
  await newProject(studio, '第三个项目');
  await takeRecipe('雾中灯塔');
  await expect.poll(async () => (await readDocument(studio)).nodes.length, patience).toBe(1);
});

/** As a Chinese input method does it: letters that are composed, then the words that the user has chosen. */
async function compose({ page: on }: Studio, letters: string, words: string) {
  // Playwright's keyboard sends no composition events, so this speaks the DevTools protocol, which
  // ties it to Chromium. The text goes to whatever has the focus, so callers must focus a field
  // first.
  const session = await on.context().newCDPSession(on);
  // Each round sends the whole composition so far with the caret at its end: xue arrives as x, xu,
  // xue.
  for (let end = 1; end <= letters.length; end++) {
    const text = letters.slice(0, end);
    await session.send('Input.imeSetComposition', { text, selectionStart: end, selectionEnd: end });
  }
  // Ends the composition by putting the words in place of the letters, so that xueye leaves only
  // 雪夜车站 in the field.
  await session.send('Input.insertText', { text: words });
  await session.detach();
}

test('a prompt of the library is shared, found, marked and run with, and earns its author a rebate', async () => {
  // The same object as `studio`, so the plain `page` and `dialog` below are his; hers are reached
  // through `she`.
  const he = studio;
  await openProjectWith(he, { nodes: [] });
  await button(he, '打开提示词库').click();
  const library = page.getByRole('region', { name: '提示词库' });
  await library.getByRole('button', { name: '新建提示词' }).first().click();
  await library.getByLabel('标题').focus();
  await compose(he, 'xueye', '雪夜车站');
  await page.keyboard.press('Tab');
  await compose(he, 'xue', '雪夜的小站，暖黄灯光');
  await screenshot(he, 'prompts-writing');
  // What he changes may not match his search any more. The row's buttons are there all the same.
  await library.getByPlaceholder('搜索提示词…').fill('暖黄');
  // The search still asks for 暖黄, which this text no longer contains.
  await library.getByLabel('正文').fill('雪夜的小站，昏暗灯光');
  await library.getByRole('button', { name: '分享', exact: true }).click();
  const sharing = dialog('分享到创作广场');
  await expect.poll(() => sharing.getByLabel('标题').inputValue()).toBe('雪夜车站');
  await sharing.getByLabel('项目介绍').focus();
  await page.keyboard.type('适合 #');
  await compose(he, 'dianying', '电影感');
  // The topic's mark was typed and its word composed. Together they must count as one topic.
  await sharing.getByText('1/5 个话题').waitFor();
  await screenshot(he, 'prompts-sharing');
  // The plaza has taken it, and the answer is lost: nothing may be there twice.
  await setFault(he, { kind: 'drop-after-accept', path: '/api/mkt/templates', times: 1 });
  // Pressed only once: although the first answer is dropped, the prompt must reach the state 审核中
  // without further help from the user.
  await sharing.getByRole('button', { name: '提交审核' }).click();
  await library.getByText('审核中').waitFor();
  await library.getByPlaceholder('搜索提示词…').fill('');
  await fetch(`${he.sandbox.address}/_sandbox/reviews`, { method: 'POST' });

  // A second host and browser profile on his sandbox, so she shares nothing with him but the
  // services.
  const she = await openStudio(he.sandbox);
  // `logIn` would use the practice account that he already has. `submitLogin` stops at the button,
  // hence the wait for the user's title after it.
  await submitLogin(she, { name: 'beiyong', password: 'beiyong123' });
  await she.page.getByTitle('用户信息').waitFor();
  await newProject(she, '她的项目');
  await button(she, '创作广场').click();
  await searchPlaza(she, '雪夜车站');
  const plaza = she.page.getByRole('dialog', { name: '创作广场' });
  // Among all kinds, prompts that nobody has used yet would only be in the way.
  await plaza.getByRole('button', { name: '提示词', exact: true }).click();
  // This is where a submission repeated after the lost answer would show, as a second entry with
  // the same title.
  await expect.poll(() => plaza.getByRole('button', { name: /打开详情：雪夜车站/ }).count()).toBe(1);
  await plaza.getByText('雪夜车站').first().click();
  await plaza.getByRole('button', { name: '收藏', exact: true }).last().click();
  await plaza.getByRole('button', { name: '取消收藏' }).last().waitFor();
  await screenshot(she, 'prompts-found');
  await plaza.getByRole('button', { name: '关闭' }).click();
  await button(she, '打开提示词库').click();
  await she.page.getByRole('tab', { name: /收藏/ }).click();
  await button(she, '雪夜车站').click();
  await screenshot(she, 'prompts-inserted');
  await pressRun(she);
  // Both studios use one sandbox, so this counts the reports of both. Her run has to bring exactly
  // one.
  const reports = () => sandboxRequests(she, '/api/rebate/attributions');
  await expect.poll(async () => (await reports()).length, patience).toBe(1);

  await button(he, '领取返佣').click();
  await page.getByRole('button', { name: '领取「雪夜车站」' }).click();
  await page.getByText(/^已领取/).waitFor();
  await screenshot(he, 'prompts-rebate');
  await dialog('领取返佣').getByRole('button', { name: '关闭' }).click();
  await library.hover();
  await library.getByText('已上架').waitFor();
});

test('a work that names private files, one id twice or a place out of this world changes nothing', async () => {
  await openProjectWith(studio, { nodes: [node('own', { prompt: '我的' })] });
  await button(studio, '创作广场').click();
  const plaza = dialog('创作广场');
  await searchPlaza(studio, '');
  // A free image work, because the button pressed below is the one for direct, free use.
  const work = plaza.locator('[data-template-id][data-mode="image"][data-listing-kind="free"]').first();
  await work.getByRole('button', { name: /打开详情/ }).click();
  await button(studio, '直接使用（免费）').waitFor();
  // The list may have changed until the click: the work that was opened is the one that was asked for last.
  const asked = (await sandboxRequests(studio, '/api/mkt/templates/')).at(-1);
  // The path begins with a slash, so its first part is empty: /api/mkt/templates/ID splits into an
  // empty part, api, mkt, templates and ID, at index 4.
  const id = asked?.path.split('/')[4];
  const secret = await newPicture(studio, '私密');
  const root = {
    id: 'root',
    type: 'UNIVERSAL',
    mode: 'IMAGE',
    position: { x: 0, y: 0 },
    data: { prompt: '看' },
  };
  const chain = { version: 1, rootNodeId: 'root', mode: 'IMAGE', connections: [], assets: [] };
  // In order: the user's own picture, a path on the studio's own origin, one id for two nodes, and
  // a position that is finite, so that a check for finite numbers alone would let it through.
  const hostile = [
    [{ ...root, data: { refImages: [secret.url] } }],
    [{ ...root, data: { refImages: [new URL('/etc/passwd', page.url()).href] } }],
    [root, root],
    [{ ...root, position: { x: 1e300, y: 0 } }],
  ];
  // Pressed once for all rounds: the dialog it opens has to stay open after each refusal, since
  // every round presses 填入并打开 again.
  await button(studio, '直接使用（免费）').click();
  for (const nodes of hostile) {
    await clearFaults(studio);
    const body = { success: true, data: { chain: { ...chain, nodes }, prompt_text: '看' } };
    // The answer has status 200 and reports success, so only a check of the content itself can
    // refuse it.
    await setFault(studio, { kind: 'status', status: 200, path: `/api/mkt/templates/${id}/content`, body });
    await button(studio, '填入并打开').click();
    // Messages of earlier rounds may still be on screen, and a locator that matches several
    // elements would throw without `last`.
    await page.getByText('作品内容不完整或格式异常，暂时无法使用').last().waitFor();
  }
  await screenshot(studio, 'plaza-hostile');
  await clearFaults(studio);
  expect((await readDocument(studio)).nodes.map(({ id }) => id)).toEqual(['own']);
});
