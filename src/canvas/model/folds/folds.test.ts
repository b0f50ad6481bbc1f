/*
 * Plays fold actions on a canvas built from small node lists, then reads back which nodes are
 * visible, where they stand and what links their data holds. Folding, stacking, moving and undo go
 * through the canvas helper, while deck release, merge checks, candidate search and link repair
 * are called directly with node arrays. Each test opens its own canvas, so steps build on each
 * other only within one test. Many id lists are compared in order, because the order of decks and
 * of found nodes is part of the result.
 */
import { connect, group, node } from '@tests/builders/canvas';
import { openCanvas } from '@tests/builders/openCanvas';
import { describe, expect, it } from 'vitest';
import { nodeDisplaySize } from '../geometry';
import type { CanvasNode } from '../records';
import { collectFoldCandidates, describeFoldBlocker } from './candidates';
import { foldGroupDeckOrder, stackCaption, withCollapsedFoldHostSize } from './deckCard';
import { resolveFoldHosts } from './foldHosts';
import { normalizeFoldState, repairFoldLinks } from './foldLinks';
import { checkMultiStackMerge } from './mergeCheck';
import { releaseDeckFromGroup } from './multiStack';

/**
 * The cast keeps the pair a tuple; a bare array literal would widen to number[].
 */
const at = (x: number, y: number) => ({ at: [x, y] as [number, number] });

/** Three stacks, each of a host and one member, gathered behind the first. */
function openThreeDecks() {
  // Hosts stand at x 0, 1000 and 2000 with their members 400 below, so a deck that lands in the
  // wrong place shows in its coordinates.
  const names = ['a', 'b', 'c'];
  const canvas = openCanvas(
    names.flatMap((name, index) => [
      node(name, {}, at(index * 1000, 0)),
      node(`${name}1`, {}, at(index * 1000, 400)),
    ]),
  );
  // Folding has to come before stacking, since mergeFoldStacks passes over nodes that have no
  // foldStack.
  for (const name of names) canvas.fold(name, [`${name}1`]);
  canvas.stack(names);
  return canvas;
}

describe('a fold stack', () => {
  it('hides its members, moves as one card and opens where it was dropped', () => {
    const canvas = openCanvas([node('host'), node('member', {}, at(400, 0))]);
    canvas.fold('host', ['member']);
    expect(canvas.visibleIds()).toEqual(['host']);

    canvas.moveBy(['host'], { x: 100, y: 50 });
    canvas.unfold('host');
    // The member was hidden during the move, yet takes on the host's offset when it opens: 400 +
    // 100 and 0 + 50.
    expect(canvas.positionOf('member')).toEqual({ x: 500, y: 50 });
    expect(canvas.find('host').data).not.toHaveProperty('foldStack');

    // Unfold, move and fold are one history step each. The first undo folds the stack again, the
    // next two take back the move and the fold.
    canvas.undo();
    expect(canvas.visibleIds()).toEqual(['host']);
    canvas.undo();
    canvas.undo();
    expect(canvas.positionOf('member')).toEqual({ x: 400, y: 0 });
    expect(canvas.visibleIds()).toEqual(['host', 'member']);
  });

  it('opens inside the group that its host was moved into', () => {
    const canvas = openCanvas([node('host', {}, at(500, 500)), node('member', {}, at(500, 900))]);
    canvas.fold('host', ['member']);
    const frame = canvas.group(['host']);
    canvas.unfold('host');
    // The member was never grouped itself; it gets the parent of its host on opening and still
    // shows up at the place it had before.
    expect(canvas.find('member').parentId).toBe(frame);
    expect(canvas.positionOf('member')).toEqual({ x: 500, y: 900 });
  });

  it('is drawn as a card that stays the same object while the host does', () => {
    const measured = { width: 300, height: 300 };
    const canvas = openCanvas([node('host', { fileName: '海边.jpg' }, { measured }), node('member')]);
    const { nodes } = canvas.document;
    // With no stack to draw as a card, the very same array must come back.
    expect(withCollapsedFoldHostSize(nodes)).toBe(nodes);
    canvas.fold('host', ['member']);
    const [card] = withCollapsedFoldHostSize(canvas.document.nodes);
    expect(card).toMatchObject({ width: 225, height: 300, style: { width: 225, height: 300 } });
    // The measured 300 by 300 of the open node must give way to the card size as well, or the
    // display size would still be the old one.
    expect(nodeDisplaySize(card as CanvasNode)).toEqual({ width: 225, height: 300 });
    // A new array around the same host object has to yield the same card, because the card is
    // cached by host and not by list.
    expect(withCollapsedFoldHostSize([...canvas.document.nodes])[0]).toBe(card);
    // The list taken before the fold only supplies the ids here; each node is looked up afresh, so
    // the host has its foldStack and counts as 1 + 1 cards.
    expect(
      stackCaption(canvas.find('host'), new Map(nodes.map(item => [item.id, canvas.find(item.id)]))),
    ).toEqual({
      name: '海边.jpg',
      suffix: '· 2 张',
    });
  });
});

describe('a multi-stack', () => {
  it('takes its hidden decks along, and hands over to the next when its host leaves', () => {
    const canvas = openThreeDecks();
    expect(canvas.visibleIds()).toEqual(['a']);
    canvas.moveBy(['a'], { x: 0, y: 500 });
    // Lead and deck are the same id, which makes the host itself leave and hands the group to b.
    canvas.document.setNodes(nodes => releaseDeckFromGroup(nodes, 'a', 'a'));

    expect(canvas.visibleIds()).toEqual(['a', 'b']);
    // The move took hidden b from (1000, 0) to (1000, 500). As the new lead it then shifts by
    // -1000 to stand where a is, and keeps (1000, 500) as its home.
    expect(canvas.positionOf('b')).toEqual({ x: 0, y: 500 });
    expect(canvas.find('b').data.foldGroup).toEqual({
      deckIds: ['c'],
      anchor: { x: 0, y: 500 },
      home: { x: 1000, y: 500 },
    });
    expect(foldGroupDeckOrder(canvas.find('b'))).toEqual(['b', 'c']);
    expect(canvas.find('c').data.foldGroupOf).toBe('b');
  });

  it('ends with its last deck, which stays where it stood', () => {
    const canvas = openThreeDecks();
    canvas.document.setNodes(nodes => releaseDeckFromGroup(nodes, 'a', 'b'));
    // Only c is left to inherit, and one deck makes no group, so c is freed without being moved to
    // the place of a.
    canvas.document.setNodes(nodes => releaseDeckFromGroup(nodes, 'a', 'a'));
    expect(canvas.visibleIds()).toEqual(['a', 'b', 'c']);
    expect(canvas.positionOf('c')).toEqual({ x: 2000, y: 0 });
    expect(canvas.document.nodes.some(({ data }) => data.foldGroup || data.foldGroupOf)).toBe(false);
  });

  it('loses a deck that is unfolded, and stands for its folded members', () => {
    const canvas = openThreeDecks();
    // c1 leads to its deck c and from there to a, b leads to a directly, and the unknown id adds
    // nothing. The two equal answers merge into one.
    expect(resolveFoldHosts(['c1', 'b', 'missing'], canvas.document.nodes)).toEqual(['a']);
    canvas.unfold('b');
    expect(canvas.visibleIds()).toEqual(['a', 'b', 'b1']);
    expect(canvas.find('a').data.foldGroup).toMatchObject({ deckIds: ['c'] });
  });
});

describe('merging stacks', () => {
  const nodes = ['a', 'a1', 'b', 'b1', 'free', 'failed'].map(id =>
    node(id, id === 'failed' ? { status: 'error' } : {}),
  );
  const open = (...pairs: [string, string][]) => {
    const canvas = openCanvas(
      nodes,
      pairs.map(([source, target]) => connect(source, target)),
    );
    canvas.fold('a', ['a1']);
    canvas.fold('b', ['b1']);
    return canvas.document;
  };

  // Verdicts are matched in part, so the message texts can change without touching these cases. In
  // the last case both connections run through a failed node, which would otherwise join a1 and b1
  // into one component.
  it.each<[string, [string, string][], string[], object]>([
    ['needs two of them', [], ['a'], { ok: false, reason: 'too-few', flashIds: [] }],
    ['needs them unrelated', [['a1', 'b1']], ['a', 'b'], { reason: 'related', flashIds: ['a', 'b'] }],
    [
      'needs them folded whole',
      [['free', 'a1']],
      ['a', 'b'],
      { reason: 'unfolded-related', flashIds: ['a'] },
    ],
    [
      'ignores what cannot be folded',
      [
        ['failed', 'a1'],
        ['failed', 'b1'],
      ],
      ['a', 'b'],
      { ok: true, deckIds: ['a', 'b'] },
    ],
  ])('%s', (_, pairs, selected, verdict) => {
    const document = open(...pairs);
    expect(checkMultiStackMerge(selected, document.nodes, document.connections)).toMatchObject(verdict);
  });

  it('refuses a multi-stack before anything else', () => {
    const { document } = openThreeDecks();
    // One selected node would also be too few; the reason shows that the group check runs first.
    expect(checkMultiStackMerge(['a'], document.nodes, [])).toMatchObject({
      reason: 'has-group',
      flashIds: ['a'],
    });
  });
});

describe('a fold request', () => {
  const nodes = [
    node('a'),
    node('b'),
    node('failed', { status: 'error' }),
    node('behind'),
    node('desk', { nodeKind: 'director3d' }),
    group('frame'),
    node('inside', {}, { parentId: 'frame' }),
  ];
  // The loop between a and b and the connection of a to itself check that the walk ends and lists
  // no node twice.
  const connections = [
    connect('a', 'b'),
    connect('b', 'a'),
    connect('a', 'a'),
    connect('b', 'failed'),
    connect('failed', 'behind'),
  ];

  // Downstream, a is not marked as seen at the start, so the loop finds it again after b. The walk
  // doesn't go on past failed, which keeps behind out of every result.
  it.each([
    ['picked', ['a', 'a', 'frame', 'gone'], { found: ['a'], skipped: [] }],
    ['downstream', ['a'], { found: ['b', 'a'], skipped: ['failed'] }],
    ['related', ['a'], { found: ['a', 'b'], skipped: ['failed'] }],
    ['upstream', ['behind'], { found: [], skipped: ['failed'] }],
  ] as const)('%s of %j stops at what cannot be folded', (scope, picked, expected) => {
    expect(collectFoldCandidates(picked, scope, nodes, connections)).toEqual(expected);
  });

  it('names the blocker', () => {
    expect(nodes.map(describeFoldBlocker)).toEqual([
      null,
      null,
      '生成失败的节点',
      null,
      '工作台节点',
      '分组',
      '分组内的节点',
    ]);
  });
});

it('broken links free the nodes that they hid', () => {
  const anchor = { x: 0, y: 0 };
  // The first repair pass frees orphan, strips emptyHost of its stack and releases deck, as
  // emptyHost has no foldGroup that lists it. Only card has a link that agrees at both ends, so it
  // ends up hidden although it started visible.
  const nodes = [
    node('orphan', { foldedInto: 'gone' }, { hidden: true }),
    node('emptyHost', { foldStack: { memberIds: ['gone'], anchor } }),
    node('deck', { foldGroupOf: 'emptyHost', foldStack: { memberIds: ['card'], anchor } }, { hidden: true }),
    node('card', { foldedInto: 'deck' }),
    node('free'),
  ];
  const sound = normalizeFoldState(nodes);
  expect(sound.filter(({ hidden }) => hidden).map(({ id }) => id)).toEqual(['card']);
  expect(sound.find(({ id }) => id === 'emptyHost')?.data).not.toHaveProperty('foldStack');
  // Nodes without fold links keep their identity, and a second run over sound data must change
  // nothing, not even the array.
  expect(sound.at(-1)).toBe(nodes.at(-1));
  expect(repairFoldLinks(sound)).toBeNull();
  expect(normalizeFoldState(sound)).toBe(sound);
});
