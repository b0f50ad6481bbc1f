import { node } from '@tests/builders/canvas';
import { openCanvas } from '@tests/builders/openCanvas';
import { expect, it, vi } from 'vitest';
import { isMissedWriteTarget } from '@/canvas/model/missedWrites';
import { createNodeUpdater } from '@/canvas/model/nodeUpdates';
import { createMissedWriteJournal } from '@/storage/missedWrites/missedWriteJournal';
import { startMissedResults } from './missedResults';

it('a result for a deleted node is there when undo brings the node back, and saved at once', () => {
  const canvas = openCanvas([node('run', { status: 'loading' }), node('other')]);
  const journal = createMissedWriteJournal({ isTarget: isMissedWriteTarget });
  const { recordMissedWrite } = journal;
  const isReadonly = () => false;
  const updateNodeData = createNodeUpdater({ document: canvas.document, isReadonly, recordMissedWrite });
  const save = vi.fn(async () => true);
  startMissedResults({ document: canvas.document, isReadonly, projectId: () => 'p', journal, save });

  canvas.remove(['run']);
  updateNodeData('run', { status: 'success', video: 'asset://film' });
  canvas.remove(['other']);
  expect(journal.size).toBe(1);
  canvas.undo();
  canvas.undo();
  expect(canvas.find('run').data).toMatchObject({ status: 'success', video: 'asset://film' });
  expect([journal.size, save.mock.calls.length]).toEqual([0, 1]);

  canvas.redo();
  canvas.undo();
  expect(canvas.find('run').data.video).toBe('asset://film');
});
