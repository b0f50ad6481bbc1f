import { group, node } from '@tests/builders/canvas';
import { expect, test } from 'vitest';
import { selectNodes } from '@/canvas/model/commands/selectNodes';
import { installCanvas } from '@/canvas/model/openHistory';
import { selectedMedia } from './selectionSummary';

test('a selected group brings its media along, and a deck all its cards, also in a group', () => {
  const film = { video: 'asset://film.mp4' };
  installCanvas({
    nodes: [
      group('scene'),
      node('second', film, { parentId: 'scene', at: [400, 0] }),
      node('first', film, { parentId: 'scene' }),
      node('note', { prompt: '第一场' }, { parentId: 'scene' }),
      node('top', { ...film, foldStack: { memberIds: ['below'], anchor: { x: 0, y: 0 } } }),
      node('below', { ...film, foldedInto: 'top' }, { hidden: true }),
      node(
        'card',
        { ...film, foldStack: { memberIds: ['under'], anchor: { x: 0, y: 0 } } },
        { parentId: 'scene', at: [800, 0] },
      ),
      node('under', { ...film, foldedInto: 'card' }, { hidden: true }),
      node('other', film),
    ],
  });
  selectNodes(['top', 'scene', 'first']);
  expect(selectedMedia().map(({ id }) => id)).toEqual(['top', 'below', 'first', 'second', 'card', 'under']);
});
