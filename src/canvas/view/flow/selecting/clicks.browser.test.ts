import { group, node } from '@tests/builders/canvas';
import { expect, onTestFinished, test } from 'vitest';
import { selectNodes } from '@/canvas/model/commands/selectNodes';
import { openDocument } from '@/canvas/model/openDocument';
import { installCanvas } from '@/canvas/model/openHistory';
import { onWindowEvent } from '@/common/windowEvents';
import { exitReferencePick, startReferencePick } from '../../modes/referencePick';
import { handleNodeClick, handlePaneClick } from './clicks';

const plain = { ctrlKey: false, metaKey: false };
const before = ['a', 'b', 'text', 'group'];

test.each<[string, () => void, string[], string[]]>([
  ['another picture', () => handleNodeClick('c'), ['c'], ['a', 'b']],
  ['a selected picture', () => handleNodeClick('a'), ['a'], ['b']],
  ['a selected group', () => handleNodeClick('group'), ['group'], ['a', 'b']],
  ['a selected text', () => handleNodeClick('text'), before, []],
  ['a button of a selected picture', () => handleNodeClick('a', { isOnControl: true }), before, []],
  ['a result that has only its card to show', () => handleNodeClick('card'), before, []],
  ['a picture, with Ctrl', () => handleNodeClick('c', { additive: true }), [...before, 'c'], []],
  ['the pane', () => handlePaneClick(plain), [], ['a', 'b']],
  ['the pane, with Ctrl', () => handlePaneClick({ ...plain, ctrlKey: true }), before, []],
  [
    'the pane, while references are picked',
    () => {
      startReferencePick('c');
      handlePaneClick(plain);
      exitReferencePick();
    },
    before,
    [],
  ],
])('a click on %s', (_, click, selected, backedUp) => {
  const pictures = ['a', 'b', 'c'].map(id => node(id, { image: 'asset://x' }));
  installCanvas({
    nodes: [
      ...pictures,
      group('group'),
      node('text', { mode: 'TEXT' }),
      node('card', { status: 'success', modelName: 'm' }),
    ],
  });
  selectNodes(before);
  const backup: string[] = [];
  onTestFinished(onWindowEvent('orvex_move_selection_to_backup', ({ nodeIds }) => backup.push(...nodeIds)));
  click();
  expect([openDocument.selectedNodeIds, backup]).toEqual([selected, backedUp]);
});
