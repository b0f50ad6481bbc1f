import { connect, node } from '@tests/builders/canvas';
import { expect, test, vi } from 'vitest';
import { openDocument } from '@/canvas/model/openDocument';
import { addWaitingNode } from './paidNode';
import { separationRetry } from './separation';

vi.mock('./paidNode');
vi.mock('@/generation/services');

test('after its film was exchanged, a voice is separated from the one that feeds it now', () => {
  const data = { audio: 'voice.mp3', refVideos: ['before.mp4'], refVideoNodeIds: ['before'] };
  openDocument.setNodes([
    node('before', { video: 'before.mp4' }),
    node('now', { video: 'now.mp4' }),
    node('voice', data),
  ]);
  openDocument.setConnections([connect('now', 'voice')]);
  separationRetry.retry?.('voice', data);
  const [filmId, , record] = vi.mocked(addWaitingNode).mock.lastCall ?? [];
  expect([filmId, record?.refVideos]).toEqual(['now', ['now.mp4']]);
});
