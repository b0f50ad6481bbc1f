import { expect, test } from 'vitest';
import { node } from '../builders/canvas';
import { logIn, menuRow, newProject, nodeOnCanvas, openProjectWith } from './steps';
import { openStudio } from './studio';

/** What waits for a room that isn't built yet. Whoever builds one connects its seams and strikes them out here. */
const waiting: string[] = [];

/** Requests whose controls hide until a workbench listens. */
const unheard: string[] = [];

test('the started studio has connected every seam but those that wait for their room', async () => {
  const studio = await openStudio();
  await logIn(studio);
  await newProject(studio, '空');
  const openSeams = () => studio.page.evaluate(() => TavrelDeveloper?.openSeams());
  await expect.poll(openSeams, { timeout: 10_000 }).toEqual(waiting);

  await openProjectWith(studio, { nodes: [node('text', { mode: 'TEXT', prompt: '第一句' })] });
  await nodeOnCanvas(studio, 'text').click();
  await studio.page.mouse.dblclick(1000, 110);
  await menuRow(studio, '图片节点').waitFor();
  const unheardEvents = () => studio.page.evaluate(() => TavrelDeveloper?.unheardEvents());
  await expect.poll(unheardEvents, { timeout: 10_000 }).toEqual(unheard);
});
