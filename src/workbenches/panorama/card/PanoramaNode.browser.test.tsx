/*
 * Renders the panorama card and its generation panel in a real browser and checks what a user
 * would see. The card takes its data from the node prop, while the panel gets only a node id and a
 * mode, so the tests that show the panel first install a canvas holding that node. Assertions poll
 * until they hold, as content may appear after the first render.
 */
import { connect, node } from '@tests/builders/canvas';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { installCanvas } from '@/canvas/model/openHistory';
import { previousResultOf, settlePreviousResult } from '@/canvas/model/previousResult';
import type { CanvasNodeData } from '@/canvas/model/records';
import type { NodeView } from '@/canvas/nodes/registry/records';
import { FeatureConfigProvider } from '@/platform/features/FeatureConfigProvider';
import { PanoramaGeneratePanel } from './PanoramaGeneratePanel';
import { PanoramaNode } from './PanoramaNode';

test('a panorama that outlives the next run says that this has failed, and what was asked for can be asked again', async () => {
  const source = 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAACAkQBADs=';
  const before: CanvasNodeData = { nodeKind: 'panorama', panoramaSource: source, originalPrompt: '湖' };
  const rerun = { ...before, panoramaSource: undefined, originalPrompt: '雪山' };
  // Takes the data before the run and the data the run starts with. The result travels in the node
  // as previousResult until settlePreviousResult ends the run.
  const running = { ...rerun, previousResult: previousResultOf(before, rerun) };
  // The settled fields are spread last, so they win over those of the running node.
  const failed = {
    ...running,
    ...settlePreviousResult(running, { status: 'error', errorMessage: '余额不足' }),
  };
  installCanvas({ nodes: [node('p', failed)] });
  await render(<PanoramaNode node={{ id: 'p', data: failed } as unknown as NodeView} />);
  await expect.element(page.getByText('已保留原结果：余额不足')).toBeVisible();
  await render(<PanoramaGeneratePanel request={{ nodeId: 'p', mode: 've720' }} onClose={() => {}} />, {
    wrapper: FeatureConfigProvider,
  });
  // The prompt of the failed run is expected, not '湖', which belongs to the picture still on the
  // card.
  await expect.element(page.getByLabelText('提示词')).toHaveValue('雪山');
});

test('a new panorama refers to the picture that it was made from; later, what was chosen for it counts', async () => {
  const image = 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAACAkQBADs=';
  // All three panoramas are connected to the same picture, so the connection alone cannot explain
  // the different outcomes. Only sourceType and sourceNodeId differ.
  const nodes = [
    node('picture', { image }),
    node('new', { nodeKind: 'panorama' }),
    node('shown', { nodeKind: 'panorama', sourceType: 'image-node', sourceNodeId: 'picture' }),
    node('made', { nodeKind: 'panorama', sourceType: 'generated' }),
  ];
  installCanvas({ nodes, connections: ['new', 'shown', 'made'].map(id => connect('picture', id)) });
  // The key makes React mount a fresh panel for each node. Without it, rerender would keep the
  // state of the panel before.
  const panelOf = (nodeId: string) => (
    <PanoramaGeneratePanel key={nodeId} request={{ nodeId, mode: 've720' }} onClose={() => {}} />
  );
  const { rerender } = await render(panelOf('new'), { wrapper: FeatureConfigProvider });
  await expect.element(page.getByRole('img', { name: '上游图片' })).toBeVisible();
  await rerender(panelOf('shown'));
  await expect.element(page.getByRole('img', { name: '上游图片' })).toBeVisible();
  await rerender(panelOf('made'));
  await expect.element(page.getByRole('img', { name: '上游图片' })).not.toBeInTheDocument();
});

test('the card draws the thumbnail: the panorama itself would stop the page for seconds', async () => {
  const data: CanvasNodeData = {
    nodeKind: 'panorama',
    panoramaSource: 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAACAkQBADs=',
    thumbnail: 'data:image/gif;base64,R0lGODlhAgABAAAAACwAAAAAAgABAAACAkQKADs=',
  };
  const { container } = await render(<PanoramaNode node={{ id: 'p', data } as unknown as NodeView} />);
  // Polls because the image may not be there yet at first, in which case src is undefined. The two
  // addresses in the data differ, so drawing panoramaSource would fail here.
  await expect.poll(() => container.querySelector('img')?.src).toBe(data.thumbnail);
});
