import { connect, node } from '@tests/builders/canvas';
import { expect, test } from 'vitest';
import { selectNodes } from '@/canvas/model/commands/selectNodes';
import { openDocument } from '@/canvas/model/openDocument';
import { installCanvas, undoRouter } from '@/canvas/model/openHistory';
import { editCommands } from './editCommands';
import { runCommand } from './userCommands';

test('创建副本 copies all selected nodes as one step, with the lines between them and from others', () => {
  installCanvas({
    nodes: [node('girl'), node('shot'), node('film')],
    connections: [connect('girl', 'shot'), connect('shot', 'film')],
  });
  selectNodes(['film', 'shot']);
  runCommand(editCommands.duplicate, { node: openDocument.node('shot') });
  const [film = '', shot = ''] = openDocument.selectedNodeIds;
  expect([film, shot].map(id => openDocument.node(id)?.data.duplicateOf)).toEqual(['film', 'shot']);
  expect(openDocument.connections.slice(2).map(({ source, target }) => [source, target])).toEqual([
    ['girl', shot],
    [shot, film],
  ]);
  undoRouter.handleUndo();
  expect([openDocument.nodes.length, openDocument.selectedNodeIds]).toEqual([3, ['film', 'shot']]);
});
