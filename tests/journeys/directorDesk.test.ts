import { expect, test } from 'vitest';
import type { DirectorDeskProject } from '@/workbenches/directorDesk/records';
import { node } from '../builders/canvas';
import { button, goHome, openProject, openProjectWith, patience, readDocument, screenshot } from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { page } = studio;

const deskNode = (fields = {}) =>
  node('desk', { nodeKind: 'director3d', ...fields }, { at: [0, 0], style: { width: 420, height: 320 } });

async function storedText(): Promise<string | undefined> {
  const { nodes } = await readDocument(studio);
  return nodes.find(({ id }) => id === 'desk')?.data.directorDeskProject as string | undefined;
}

const openDesk = () =>
  page.evaluate(() =>
    window.dispatchEvent(new CustomEvent('orvex_open_director_desk', { detail: { nodeId: 'desk' } })),
  );
const desk = page.getByRole('region', { name: '3D 导演台' });

test('a new desk gets a scene, and one that cannot be read stays as it is', async () => {
  const name = await openProjectWith(studio, { nodes: [deskNode()] });
  await openDesk();
  await desk.waitFor();
  await screenshot(studio, 'director-desk');
  await expect.poll(storedText, patience).toContain('char_default_a');
  const scene = JSON.parse((await storedText()) ?? '') as DirectorDeskProject;
  expect(scene.project.objects).toHaveLength(2);
  await button(studio, '关闭3D 导演台').click();
  await goHome(studio);
  await openProject(studio, name);
  expect(await storedText()).toBe(JSON.stringify(scene));

  await openProjectWith(studio, { nodes: [deskNode({ directorDeskProject: '{"project":{"version":2}}' })] });
  await openDesk();
  await page.getByText('场景数据无法读取').waitFor();
  await desk.waitFor({ state: 'detached' });
  expect(await storedText()).toBe('{"project":{"version":2}}');
});
