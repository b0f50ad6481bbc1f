import { connect, node } from '@tests/builders/canvas';
import { expect, test, vi } from 'vitest';
import { openDocument } from '@/canvas/model/openDocument';
import { repeatImageToolRun } from './imageToolRun';
import { sendRun } from './sendRun';

vi.mock('./sendRun');
vi.mock('@/generation/services');
vi.mock('@/generation/launch/missingKey');

test.each([
  ['multiAngle', 'now'],
  ['retouch', 'before'],
])('after its photo was exchanged, %s is repeated on the one of %s', (tool, sent) => {
  const order = {
    tool,
    sourceNodeId: 'before',
    modelId: 'parlo-image-2-lp',
    prompt: '',
    image: 'before.png',
  };
  openDocument.setNodes([
    node('before', { image: 'before.png' }),
    node('now', { image: 'now.png' }),
    node(tool, { image: 'made.png', imageToolRun: order }),
  ]);
  openDocument.setConnections([connect('now', tool)]);
  repeatImageToolRun(tool);
  expect(vi.mocked(sendRun).mock.lastCall?.[0].image).toBe(`${sent}.png`);
});
