import { node } from '@tests/builders/canvas';
import { expect, onTestFinished, test } from 'vitest';
import { selectNodes } from '@/canvas/model/commands/selectNodes';
import { openDocument } from '@/canvas/model/openDocument';
import { installCanvas } from '@/canvas/model/openHistory';
import { nodeToolOn, openNodeTool, startNodeToolClosing } from './nodeTool';

test('one tool is open, on the selected node, until Escape or another selection closes it', () => {
  installCanvas({ nodes: [node('a'), node('b')] });
  onTestFinished(startNodeToolClosing());
  const isOpen = () => ['a', 'b'].map(id => nodeToolOn(id)?.kind);
  openNodeTool({ nodeId: 'a', kind: 'imageTool', subject: 'lighting' });
  openNodeTool({ nodeId: 'b', kind: 'audioEdit' });
  expect([isOpen(), openDocument.selectedNodeIds]).toEqual([[undefined, 'audioEdit'], ['b']]);

  const pressEscape = (press = {}) =>
    document.body.dispatchEvent(
      new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true, ...press }),
    );
  pressEscape({ isComposing: true });
  expect(isOpen()).toEqual([undefined, 'audioEdit']);
  expect(pressEscape()).toBe(false);
  expect([isOpen(), openDocument.nodeIds]).toEqual([
    [undefined, undefined],
    ['a', 'b'],
  ]);
  openNodeTool({ nodeId: 'a', kind: 'extendClip', subject: 'asset://film' });
  selectNodes(['b']);
  expect(isOpen()).toEqual([undefined, undefined]);
});
