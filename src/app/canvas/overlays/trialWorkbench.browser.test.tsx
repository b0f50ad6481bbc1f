import { node } from '@tests/builders/canvas';
import { trialEntry } from '@tests/fixtures/trial/entry';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { remapNodeReferences } from '@/canvas/model/copies/remapReferences';
import { openDocument } from '@/canvas/model/openDocument';
import { installCanvas } from '@/canvas/model/openHistory';
import type { CanvasNode } from '@/canvas/model/records';
import { openQuickMenu } from '@/canvas/view/menus/openMenu';
import { isHeard, offerWindowEvent, sendWindowEvent } from '@/common/windowEvents';
import { collectMediaReferences } from '@/projects/collection/mediaReferences';
import { listMediaUrls } from '@/projects/packages/nodeMedia';
import type { WorkbenchEntry } from '@/workbenches/frame/records';
import { filterSearchItems, listSearchItems } from '../search/searchItems';

const workbenchEntries = vi.hoisted((): WorkbenchEntry[] => []);
vi.mock('@/workbenches/entries', () => ({ workbenchEntries }));
workbenchEntries.push(trialEntry);
const [{ CanvasEditor }, { ModalLayer }] = await Promise.all([
  import('../CanvasEditor'),
  import('./ModalLayer'),
]);

const showCanvas = () =>
  render(
    <div style={{ width: 960, height: 600 }}>
      <CanvasEditor projectId="trial" />
      <ModalLayer />
    </div>,
  );

test('a workbench opens from its card, a menu and by its event, holds the canvas still, stays while its project is loaded anew, and closes with its node', async () => {
  installCanvas({
    nodes: [
      node('a', { nodeKind: 'trial' }, { style: { width: 300, height: 300 } }),
      node('b', {}, { at: [400, 0] }),
    ],
  });
  const screen = await showCanvas();
  const workbench = page.getByRole('dialog', { name: '试用台' });
  const closed = () => expect.element(workbench).not.toBeInTheDocument();

  await page.getByRole('button', { name: '打开' }).click();
  await expect.element(workbench).toBeVisible();
  document.body.focus();
  await userEvent.keyboard('{Delete}{Escape}');
  await closed();
  expect(openDocument.node('a')).toBeDefined();

  sendWindowEvent('orvex_show_context_menu', { nodeId: 'a', clientX: 50, clientY: 50 });
  await page.getByRole('menuitem', { name: '试用' }).click();
  await page.getByLabelText('草稿').fill('一');
  expect(offerWindowEvent('orvex_open_trial', { nodeId: 'a' })).toBe(true);
  installCanvas({ nodes: openDocument.nodes.map(one => ({ ...one })) });
  sendWindowEvent('orvex_canvas_replaced', { isSameProject: true });
  await expect.element(page.getByLabelText('草稿')).toHaveValue('一');
  sendWindowEvent('orvex_open_trial', { nodeId: 'b' });
  await expect.element(page.getByLabelText('草稿')).toHaveValue('');

  openDocument.change({ nodes: openDocument.nodes.filter(({ id }) => id !== 'b') });
  await closed();
  await screen.unmount();
  expect(isHeard('orvex_open_trial')).toBe(false);
});

test('a kind of node that only its own folder describes is offered, named and found, and its media go where it goes', async () => {
  installCanvas({ nodes: [] });
  const screen = await showCanvas();
  openQuickMenu({ clientX: 300, clientY: 200 });
  await page.getByRole('menuitem', { name: '试用节点' }).click();
  await expect.element(page.getByRole('button', { name: '打开' })).toBeVisible();
  await expect.element(page.getByRole('button', { name: '试用台' })).toBeVisible();
  const [made] = openDocument.nodes as [CanvasNode];
  expect(filterSearchItems(listSearchItems([made]), 'audio', '试用')).toMatchObject([{ nodeId: made.id }]);

  const data = { ...made.data, trial: { sound: 'asset:///D:/sound.mp3', madeFrom: 'source' } };
  installCanvas({ nodes: [{ ...made, data } as CanvasNode] });
  expect(remapNodeReferences(data, new Map([['source', 'copy']])).trial).toMatchObject({ madeFrom: 'copy' });
  expect(listMediaUrls(data)).toEqual([data.trial.sound]);
  expect(await collectMediaReferences()).toContainEqual(expect.stringContaining('sound.mp3'));
  await screen.unmount();
});
