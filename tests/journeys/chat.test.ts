import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { node } from '@tests/builders/canvas';
import { expect, test } from 'vitest';
import type { ChatConversation } from '@/storage/conversations/records';
import { newPicture } from './mediaFiles';
import {
  button,
  chooseFiles,
  logIn,
  nodeOnCanvas,
  openProject,
  openProjectWith,
  patience,
  pressRun,
  readDocument,
  sandboxRequests,
  setFault,
} from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { page } = studio;

let project = '';
const path = '/v1/chat/completions';
const askedTimes = async () => (await sandboxRequests(studio, path)).length;

async function ask(question: string) {
  // Enter asks nothing while an answer is still being written.
  await page.locator('[role=log][aria-busy=false]').waitFor(patience);
  await page.getByLabel('输入消息').fill(question);
  await page.keyboard.press('Enter');
}

/** Two pictures, a document and a sound. */
async function addFiles() {
  const pictures = await Promise.all(['分镜一', '分镜二'].map(name => newPicture(studio, name)));
  const [script, voice] = [join(studio.folder, '剧本.pdf'), join(studio.folder, '旁白.mp3')];
  await writeFile(script, '%PDF-1.4');
  await writeFile(voice, 'ID3');
  const paths = [...pictures.map(({ path }) => path), script, voice];
  await chooseFiles(button(studio, '添加文件'), ...paths);
  await button(studio, '移除 旁白.mp3').waitFor();
}

/** What the disk holds of the last answer. */
async function storedAnswer(): Promise<string> {
  const folder = join(studio.userData, 'conversations');
  const texts = await Promise.all((await readdir(folder)).map(name => readFile(join(folder, name), 'utf8')));
  const answers = texts
    .flatMap((text): ChatConversation['messages'] => JSON.parse(text).messages)
    .filter(({ role }) => role === 'assistant');
  return answers.sort((one, other) => one.timestamp - other.timestamp).at(-1)?.content ?? '';
}

test('an answer fills the console, and the film is made from the picture that it was written for', async () => {
  await logIn(studio);
  const { url } = await newPicture(studio, '山谷');
  project = await openProjectWith(studio, { nodes: [node('山谷', { name: '山谷', image: url })] });
  await nodeOnCanvas(studio, '山谷').click();
  await button(studio, '展开 AI 对话').click();
  await page.getByRole('button', { name: /^为选中节点写提示词/ }).click();
  await page.keyboard.press('Enter');
  await button(studio, '填入中控台').first().click(patience);
  expect((await readDocument(studio)).selectedNodeIds).toEqual(['山谷']);

  await page.locator('[data-menu="mode"]').click();
  await page.getByRole('menuitemradio', { name: '视频' }).click();
  await pressRun(studio);
  const film = async () => (await readDocument(studio)).nodes.find(({ data }) => data.video)?.data;
  await expect.poll(film, patience).toMatchObject({ taskType: 'IMG2VID', refNodeIds: ['山谷'] });
});

test('files reach the model, and the answer becomes a text node', async () => {
  await button(studio, '选择模型').click();
  await page.getByRole('button', { name: /GPT 5\.5/ }).click();
  // What is selected would go with each question, and count each time.
  await button(studio, '自动带上选中的节点').click();
  await addFiles();
  await ask('什么是升格镜头？');
  await page.getByText('并看了 4 个附件').waitFor(patience);
  const before = (await readDocument(studio)).nodes.length;
  await button(studio, '发送到画布（成为文本节点）').last().click();
  await expect.poll(async () => (await readDocument(studio)).nodes.length).toBe(before + 1);
});

test('what was paid is on the disk while it still arrives, through a cut line and a killed studio', async () => {
  const before = await askedTimes();
  await setFault(studio, { kind: 'cut-stream', path, times: 1 });
  await ask('断线');
  await page.getByText('不确定是否已扣费').waitFor(patience);
  expect(await askedTimes()).toBe(before + 1);

  await setFault(studio, { kind: 'says', path, text: '很长的回答。'.repeat(2000), seconds: 60, times: 1 });
  await ask('写长一点');
  await expect.poll(storedAnswer, patience).toContain('很长的回答。很长的回答。');
  await studio.restart('SIGKILL');
  expect(await storedAnswer()).toContain('很长的回答。很长的回答。');
  await openProject(studio, project);
  expect(await askedTimes()).toBe(before + 2);

  await button(studio, '展开 AI 对话').click();
  await button(studio, '会话列表').click();
  // Said in the conversation, and not in its title.
  await page.getByPlaceholder('搜索标题 + 内容…').fill('升格镜头');
  await page.getByRole('button', { name: /^为选中的「山谷」/ }).click();
  // The canvas shows the same words.
  const answers = page.getByRole('log').getByText('并看了 4 个附件');
  await answers.first().waitFor();
  const known = await answers.count();
  await ask('还记得那些文件吗？');
  await expect.poll(() => answers.count(), patience).toBe(known + 1);
});
