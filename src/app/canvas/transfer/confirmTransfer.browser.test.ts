/*
 * Checks that agreeing to the jump after a copy does not open the target project when a leave
 * guard refuses.
 */
import { node } from '@tests/builders/canvas';
import { expect, onTestFinished, test, vi } from 'vitest';
import { installCanvas } from '@/canvas/model/openHistory';
import { answerQuestions } from '@/kit/dialogs/confirmDialog';
import { addLeaveGuard } from '@/projects/leaving/leaveGuards';
import { projectActions } from '@/projects/services';
import { confirmTransfer } from './confirmTransfer';

// The transfer succeeds without a real target. There is no idMap, which only a move reads.
vi.mock('@/projects/transfer/transferNodes', () => ({
  transferNodesToProject: async () => ({ ok: true, addedNodeIds: ['copy'] }),
}));

test('who wants to see the copied nodes stays as long as something drawn here is to be kept', async () => {
  installCanvas({ nodes: [node('a')] });
  // Every question gets a yes, so only the guard below can stop the jump.
  onTestFinished(answerQuestions(({ settle }) => settle('confirm')));
  onTestFinished(addLeaveGuard({ save: async () => {}, leave: async () => false }));
  const open = vi.spyOn(projectActions, 'handleOpenProject').mockResolvedValue(true);
  await confirmTransfer({ mode: 'copy', nodeIds: ['a'] }, { id: 'other', name: '目标' }, () => {});
  expect(open).not.toHaveBeenCalled();
});
