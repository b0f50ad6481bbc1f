import { expect, test } from 'vitest';
import { logIn, newProject } from './steps';
import { openStudio } from './studio';

/** What waits for a room that isn't built yet. Whoever builds one connects its seams and strikes them out here. */
const waiting = [
  'canvas/commands.createKouboNodeData',
  'canvas/commands.promptReverse',
  'generation/commands.findResumableReverseNode',
];

test('the started studio has connected every seam but those that wait for their room', async () => {
  const studio = await openStudio();
  await logIn(studio);
  await newProject(studio, '空');
  const openSeams = () => studio.page.evaluate(() => TavrelDeveloper?.openSeams());
  await expect.poll(openSeams, { timeout: 10_000 }).toEqual(waiting);
});
