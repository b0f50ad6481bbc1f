import { group, node } from '@tests/builders/canvas';
import { expect, it } from 'vitest';
import { openDocument } from '@/canvas/model/openDocument';
import { installCanvas, undoRouter } from '@/canvas/model/openHistory';
import { insertDraft } from './insertResult';

it('a draft that is put beside its photo in a group belongs to that group', () => {
  installCanvas({
    nodes: [
      node('draft', { retouchDraftOf: 'photo' }, { hidden: true }),
      group('shots', { at: [500, 500], style: { width: 2000, height: 1000 } }),
      node('photo', {}, { at: [100, 100], parentId: 'shots' }),
    ],
  });
  insertDraft({ nodeId: 'draft', sourceNodeId: 'photo' });
  const inserted = openDocument.node('draft');
  expect(inserted).toMatchObject({ hidden: false, parentId: 'shots', position: { y: 100 } });
  undoRouter.handleUndo();
  expect(openDocument.node('draft')).toMatchObject({ hidden: true });
  undoRouter.handleRedo();
  expect(openDocument.node('draft')).toMatchObject({ parentId: 'shots', position: inserted?.position });
  expect(openDocument.nodes.map(({ id }) => id).indexOf('shots')).toBeLessThan(
    openDocument.nodes.findIndex(({ id }) => id === 'draft'),
  );
});
