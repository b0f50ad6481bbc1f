import { connect, node } from '@tests/builders/canvas';
import { expect, onTestFinished, test, vi } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { deselectNode } from '@/canvas/model/commands/selectNodes';
import { useOpenNode } from '@/canvas/model/hooks';
import { openDocument } from '@/canvas/model/openDocument';
import { installCanvas } from '@/canvas/model/openHistory';
import type { NodeView } from '@/canvas/nodes/registry/records';
import { handleCopy } from '@/canvas/view/commands/clipboard/nodeClipboard';
import { shortcutKeymapStore } from '@/canvas/view/commands/keys/keymap';
import { registerCommands } from '@/canvas/view/commands/userCommands';
import { addNode, buildAddNodeItems } from '@/canvas/view/menus/addNodeItems';
import { referencePickStore } from '@/canvas/view/modes/referencePick';
import { FeatureConfigProvider } from '@/platform/features/FeatureConfigProvider';
import { updateNodeData } from '@/projects/services';
import { nodeCardEntry } from '../entry';
import { NodeWorkbenchCard } from './NodeWorkbenchCard';

/** What the browser hears of an input method: the key, and the word as far as it is written. */
async function compose(text: string) {
  const session = cdp() as unknown as { send(method: string, params: object): Promise<unknown> };
  await session.send('Input.dispatchKeyEvent', {
    type: 'rawKeyDown',
    windowsVirtualKeyCode: 229,
    key: 'Process',
  });
  await session.send('Input.imeSetComposition', {
    text,
    selectionStart: text.length,
    selectionEnd: text.length,
  });
}

const newNodeId = () => openDocument.nodeIds[0] ?? '';

function ShownCard() {
  const node = useOpenNode(newNodeId());
  return node && <NodeWorkbenchCard node={node as unknown as NodeView} />;
}

test.each<[string, () => unknown]>([
  ['after a letter that is bound to it', () => userEvent.keyboard('x')],
  ['after a word that its input method has dropped', () => compose('n').then(() => compose(''))],
  [
    'once it has run',
    () => updateNodeData(newNodeId(), { apiModel: 'a', image: 'asset://a', status: 'success' }),
  ],
  [
    'when a text was written in it',
    () => updateNodeData(newNodeId(), { mode: 'TEXT', configNode: false, prompt: '海' }),
  ],
])('the empty prompt of a new node leaves Delete to it, but not %s', async (_, begin) => {
  const run = vi.fn();
  onTestFinished(registerCommands([{ id: 'test', label: '', shortcut: 'delete', run }]));
  onTestFinished(() => shortcutKeymapStore.resetAll());
  shortcutKeymapStore.bind('delete', 1, { code: 'KeyX', ctrl: false, meta: false, shift: false, alt: false });
  installCanvas();
  const picture = buildAddNodeItems().find(({ key }) => key === 'image');
  if (picture) addNode(picture);
  await render(<ShownCard />, { wrapper: FeatureConfigProvider });
  await page.getByLabelText('节点提示词').click();
  await userEvent.keyboard('{Delete}');
  expect(run).toHaveBeenCalledOnce();
  await begin();
  await userEvent.keyboard('{Delete}');
  expect(run).toHaveBeenCalledOnce();
});

test('the prompt of a new node takes words, though nodes were copied before and the window never lost the focus', async () => {
  installCanvas();
  const picture = buildAddNodeItems().find(({ key }) => key === 'image');
  if (picture) addNode(picture);
  handleCopy();
  await render(<ShownCard />, { wrapper: FeatureConfigProvider });
  const prompt = page.getByLabelText('节点提示词');
  await expect.element(prompt).toHaveFocus();
  const key = { code: 'KeyV', key: 'v', ctrlKey: true, bubbles: true, cancelable: true };
  expect(prompt.element().dispatchEvent(new KeyboardEvent('keydown', key))).toBe(true);
});

test('Backspace beside the film that a new node goes on from leaves the node', async () => {
  const run = vi.fn();
  onTestFinished(registerCommands([{ id: 'test', label: '', shortcut: 'delete', run }]));
  installCanvas();
  const video = buildAddNodeItems().find(({ key }) => key === 'video');
  const film = { workbenchTaskType: 'VIDEO_EXTEND', extendSourceVideo: 'asset://film' } as const;
  if (video) addNode({ ...video, createData: () => ({ ...video.createData(), ...film }) });
  await render(<ShownCard />, { wrapper: FeatureConfigProvider });
  await expect.element(page.getByLabelText('节点提示词')).toHaveFocus();
  await userEvent.keyboard('{Backspace}');
  expect(run).not.toHaveBeenCalled();
  await userEvent.keyboard('{Delete}');
  expect(run).toHaveBeenCalledOnce();
});

test('the prompt of a new node has the focus, however late its card comes, and an older node leaves it to the canvas', async () => {
  installCanvas();
  const picture = buildAddNodeItems().find(({ key }) => key === 'image');
  if (picture) addNode(picture);
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 10_000);
  onTestFinished(() => clock.mockRestore());
  const card = await render(<ShownCard />, { wrapper: FeatureConfigProvider });
  await expect.element(page.getByLabelText('节点提示词')).toHaveFocus();
  await card.unmount();
  await render(<ShownCard />, { wrapper: FeatureConfigProvider });
  await new Promise(resolve => setTimeout(resolve));
  await expect.element(page.getByLabelText('节点提示词')).not.toHaveFocus();
});

test('references are picked on while the card is off the screen, and until its node is selected no more', async () => {
  installCanvas();
  onTestFinished(nodeCardEntry.startCanvas?.() ?? (() => {}));
  const picture = buildAddNodeItems().find(({ key }) => key === 'image');
  if (picture) addNode(picture);
  const card = await render(<ShownCard />, { wrapper: FeatureConfigProvider });
  await page.getByRole('button', { name: /^从画布选择参考/ }).click();
  await card.unmount();
  expect(referencePickStore.getState().targetNodeId).toBe(newNodeId());
  deselectNode(newNodeId());
  expect(referencePickStore.getState().active).toBe(false);
});

test('letters that were typed while the card of a new node was drawn find the focus in its prompt', async () => {
  installCanvas();
  const picture = buildAddNodeItems().find(({ key }) => key === 'image');
  if (picture) addNode(picture);
  let focused: Element | null = null;
  function lookOnceDrawn() {
    focused ??= document.activeElement;
  }
  await render(
    <>
      <ShownCard />
      <i ref={lookOnceDrawn} />
    </>,
    { wrapper: FeatureConfigProvider },
  );
  expect(focused).toBe(page.getByLabelText('节点提示词').element());
});

test("the Enter that adds a node may come twice, and doesn't run what nobody has seen yet", async () => {
  installCanvas();
  const picture = buildAddNodeItems().find(({ key }) => key === 'image');
  if (picture) addNode(picture);
  await render(<ShownCard />, { wrapper: FeatureConfigProvider });
  const prompt = page.getByLabelText('节点提示词');
  await expect.element(prompt).toHaveFocus();
  const pressed = vi.fn();
  prompt.element().addEventListener('keydown', pressed);
  await userEvent.keyboard('{Enter}{Enter}');
  expect(pressed).not.toHaveBeenCalled();
  await userEvent.keyboard('{ArrowRight}{Enter}');
  expect(pressed).toHaveBeenCalledTimes(2);
});

test('a press under the line of a prompt goes to its end', async () => {
  installCanvas();
  const picture = buildAddNodeItems().find(({ key }) => key === 'image');
  if (picture) addNode(picture);
  await render(<ShownCard />, { wrapper: FeatureConfigProvider });
  const prompt = page.getByLabelText('节点提示词');
  await prompt.fill('海边');
  prompt.element().blur();
  const box = prompt.element().closest('.winput') as HTMLElement;
  await page.elementLocator(box).click({ position: { x: 150, y: box.offsetHeight - 8 } });
  await userEvent.keyboard('的猫');
  await expect.element(prompt).toHaveTextContent('海边的猫');
});

test('a connected picture is found by the name of its file', async () => {
  const run = node('run', { mode: 'IMAGE', configNode: true });
  const table = node('table', { image: 'asset://table', fileName: '餐桌.jpg' });
  installCanvas({ nodes: [run, table], connections: [connect('table', 'run')] });
  await render(<ShownCard />, { wrapper: FeatureConfigProvider });
  await page.getByLabelText('节点提示词').fill('@餐桌');
  await expect.element(page.getByText('餐桌.jpg')).toBeVisible();
});
