import { node } from '@tests/builders/canvas';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { openDocument } from '@/canvas/model/openDocument';
import { installCanvas } from '@/canvas/model/openHistory';
import { registerNodeParts } from '@/canvas/nodes/registry/nodeRegistry';
import type { NodeView } from '@/canvas/nodes/registry/records';
import { registerCommands } from '@/canvas/view/commands/userCommands';
import { isHeard, offerWindowEvent, sendWindowEvent } from '@/common/windowEvents';
import { hostedOverlay } from '@/workbenches/frame/hostedOverlay';
import type { OverlayProps, WorkbenchEntry } from '@/workbenches/frame/records';
import { WorkbenchFrame } from '@/workbenches/frame/WorkbenchFrame';

declare module '@/common/windowEvents' {
  interface WindowEvents {
    orvex_open_trial: { nodeId: string };
  }
}

const open = (nodeId: string) => sendWindowEvent('orvex_open_trial', { nodeId });

const Trial = ({ request, onClose }: OverlayProps<{ nodeId: string }>) => (
  <WorkbenchFrame title="试用台" subject={request.nodeId} onClose={onClose}>
    <input aria-label="草稿" />
  </WorkbenchFrame>
);

const Card = ({ node }: { node: NodeView }) => (
  <button type="button" className="nodrag" onClick={() => open(node.id)}>
    打开
  </button>
);

/** A whole workbench: what one needs beside its own work. */
const trialEntry: WorkbenchEntry = {
  overlays: [
    hostedOverlay({
      opensOn: 'orvex_open_trial',
      load: async () => Trial,
      closesWith: 'node',
      holdsCanvas: true,
    }),
  ],
  startCanvas() {
    const stops = [
      registerNodeParts({ bodies: { comic: Card } }),
      registerCommands([{ id: 'panorama', label: '试用', run: ({ node }) => node && open(node.id) }]),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  },
};

const workbenchEntries = vi.hoisted((): WorkbenchEntry[] => []);
vi.mock('@/workbenches/entries', () => ({ workbenchEntries }));
workbenchEntries.push(trialEntry);
const [{ CanvasEditor }, { ModalLayer }] = await Promise.all([
  import('../CanvasEditor'),
  import('./ModalLayer'),
]);

test('a workbench opens from its card, a menu and by its event, holds the canvas still, stays while its project is loaded anew, and closes with its node', async () => {
  installCanvas({
    nodes: [
      node('a', { nodeKind: 'comic' }, { style: { width: 300, height: 300 } }),
      node('b', {}, { at: [400, 0] }),
    ],
  });
  const screen = await render(
    <div style={{ width: 960, height: 600 }}>
      <CanvasEditor projectId="trial" />
      <ModalLayer />
    </div>,
  );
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
