import { connect, group, node } from '@tests/builders/canvas';
import { expect, test, vi } from 'vitest';
import { encloses } from '@/canvas/model/boxes';
import { nodeAbsoluteBox } from '@/canvas/model/geometry';
import type { CanvasNode } from '@/canvas/model/records';
import { buildToolboxContent } from './saveToolbox';
import { snapshotGroupForToolbox } from './snapshotGroup';
import { emptyToolboxMeta, validateToolboxMeta } from './toolboxMeta';

const anchor = { x: 5000, y: 0 };
const deckOf = (cardId: string) => ({ foldStack: { memberIds: [cardId], anchor } });
const card = (id: string, foldedInto: string, parentId?: string) =>
  node(id, { foldedInto }, { hidden: true, parentId, at: [5400, 0] });

test('decks that were dragged into a group bring their cards, and one that left takes its own', () => {
  const nodes = [
    group('outer', { at: [100, 100] }),
    group('g', { parentId: 'outer' }),
    node(
      'lead',
      { ...deckOf('a'), foldGroup: { deckIds: ['deck'], anchor } },
      { parentId: 'g', selected: true },
    ),
    node('deck', { ...deckOf('b'), foldGroupOf: 'lead' }, { hidden: true, at: [5000, 0] }),
    node('left', deckOf('c')),
    card('a', 'lead'),
    card('b', 'deck'),
    card('c', 'left', 'g'),
  ];
  const snapshot = snapshotGroupForToolbox('g', nodes, [connect('a', 'b'), connect('a', 'left')]);
  const taken = snapshot?.nodes ?? [];
  const [root, ...members] = taken;
  expect(root).toMatchObject({ id: 'g', parentId: null });
  expect(members.map(({ id }) => id).sort()).toEqual(['a', 'b', 'deck', 'lead']);
  for (const member of members) {
    expect([member.hidden, member.selected, Object.keys(member.data)]).toEqual([
      undefined,
      false,
      ['mode', 'status'],
    ]);
    expect(encloses(nodeAbsoluteBox(root as CanvasNode, taken), nodeAbsoluteBox(member, taken))).toBe(true);
  }
  expect(snapshot?.connections).toMatchObject([{ source: 'a', target: 'b' }]);
});

const withMedia = {
  groupId: 'g',
  connections: [],
  nodes: [
    group('g'),
    node(
      'a',
      {
        ...{ image: 'https://x/a', refVideos: ['https://x/v'], sourceUrl: 'https://x/expired' },
        cutFrom: 'https://x/film',
      },
      { parentId: 'g' },
    ),
    node('b', { images: ['https://x/a', 'asset://kept', 'data:image/png;base64,AAAA'] }, { parentId: 'g' }),
  ],
};

test('each medium that is not on this device is copied once', async () => {
  const copy = vi.fn(async (url: string, kind: string) => `asset://${kind}-${url.at(-1)}`);
  const { nodes } = await buildToolboxContent(withMedia, '保存', copy);
  expect(copy).toHaveBeenCalledTimes(3);
  expect(nodes.slice(1).map(({ data }) => data)).toMatchObject([
    { image: 'asset://image-a', refVideos: ['asset://video-v'] },
    { images: ['asset://image-a', 'asset://kept', 'asset://image-A'] },
  ]);
});

test('one copy that fails ends the save', async () => {
  const copy = async (url: string) => (url.startsWith('data:') ? Promise.reject(new Error('磁盘已满')) : url);
  await expect(buildToolboxContent(withMedia, '更新', copy)).rejects.toThrow(
    '1 个素材未能拷贝，工具箱未更新。data:image/png：磁盘已满',
  );
});

test('tags are cleaned before they are counted', () => {
  const check = (tags: string[]) => validateToolboxMeta({ ...emptyToolboxMeta, name: '名', tags });
  expect(check([' a ', ...'aaaaaaaa', '', 'b'])).toMatchObject({
    meta: { tags: ['a', 'b'] },
    error: undefined,
  });
  expect(check([...'123456789']).error).toBe('标签最多 8 个');
});
