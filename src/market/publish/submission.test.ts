/*
 * Checks the rules by which a work is recognised, made readable for others, admitted to publishing
 * and kept in step with the plaza. Most cases build a small chain or a few canvas nodes and run
 * them through the real functions, several in the order in which the dialog uses them.
 */
import { connect, node } from '@tests/builders/canvas';
import { expect, test } from 'vitest';
import { capsuleText } from '@/canvas/model/mentions/capsules';
import { boundMentionText } from '@/canvas/model/mentions/parseMentions';
import type { CanvasNodeData } from '@/canvas/model/records';
import { canonicalJson } from '@/common/canonicalJson';
import { followFetchedMedia, mediaOfChain } from '../chain/chainMedia';
import type { ChainNodeData, RecipeChain } from '../chain/records';
import { serializeChain } from '../chain/serializeChain';
import type { MktWork } from '../records';
import { computeFormerHash } from './formerHash';
import { isGeneratedResult } from './isGeneratedResult';
import { computeContentHash, computeWorkHash, modelNameOf, readableChain } from './submission';
import { diffMktSubmission, readMktSubmission } from './submissionState';

/**
 * A chain of a single node. Id and x can be varied to show that neither counts in the hash.
 */
const chainOf = (data: ChainNodeData, id = 'a', x = 0): RecipeChain => ({
  version: 1,
  rootNodeId: id,
  mode: 'IMAGE',
  nodes: [{ id, type: 'UNIVERSAL', mode: 'IMAGE', position: { x, y: 0 }, data }],
  connections: [],
  assets: [],
});

test('a work is known again by what made it, wherever it lies and whatever came out', async () => {
  // Keys are sorted, but the order within an array stays. That is why the hash has to sort nodes,
  // connections and refImages itself.
  expect(canonicalJson({ b: [1, null], a: 'x' })).toBe('{"a":"x","b":[1,null]}');
  const hash = await computeContentHash(chainOf({ prompt: '猫', refImages: ['1', '2'] }));
  // Differs in id, position, name, output and the order of its pictures. The hash leaves out the
  // first four and sorts the last, so ['2', '1'] and ['1', '2'] come to the same.
  const same = chainOf({ prompt: '猫', refImages: ['2', '1'], name: '新', output: { image: 'i' } }, 'b', 9);
  expect(await computeContentHash(same)).toBe(hash);
  expect(await computeContentHash(chainOf({ prompt: '狗', refImages: ['1', '2'] }))).not.toBe(hash);
});

test('another picture of the same recipe is a work of its own, and the same one is found again', async () => {
  const hashOf = (image: string, place: string) =>
    computeWorkHash(chainOf({ prompt: '猫', output: { image } }), place);
  // Four hashes, three different ones: the first two agree in picture and place, the third has
  // another picture, the fourth another place.
  const hashes = await Promise.all([hashOf('1', 'a'), hashOf('1', 'a'), hashOf('2', 'a'), hashOf('1', 'b')]);
  expect(new Set(hashes).size).toBe(3);
});

test('what an earlier version handed in is known by its fields as they stand, whatever leaves today', async () => {
  const fields = { originalPrompt: '@小猫 在跑', prompt: '图1 在跑', params: { steps: 4 }, refImages: ['1'] };
  // These stand on the canvas node but not in the data of the expected chain. The hashes agree
  // only if style and mentionedNodes stay out, while mode counts as the mode of the node itself.
  const looks = { mode: 'IMAGE', style: '水彩', mentionedNodes: { 小猫: 'cat' } } as const;
  const nodes = [node('a', { ...fields, ...looks }), node('cat', { mode: 'IMAGE', prompt: '猫' })];
  // Nothing in the fields of 'a' names 'cat' by its id as a reference; this wire alone brings it
  // into the hash.
  const connections = [connect('cat', 'a')];
  const [recipe, cat] = [chainOf(fields), chainOf({ prompt: '猫' }, 'cat')];
  const sent = { ...recipe, nodes: [...recipe.nodes, ...cat.nodes], connections };
  expect(await computeFormerHash('a', nodes, connections)).toBe(await computeContentHash(sent));
});

test('a reference that was recorded by its link leaves as the file that its node has now', () => {
  // The node keeps both: the file as its image and the link as its sourceUrl, which ties the
  // recorded link to the file.
  const [link, file] = ['https://gateway/expires.png', 'asset:///root/images/a.png'];
  const chain = chainOf({
    refImages: [link],
    references: [{ nodeId: 'a', url: link }],
    output: { image: file },
  });
  const mediaWith = (data: CanvasNodeData) =>
    mediaOfChain(followFetchedMedia(chain, [node('a', { image: file, sourceUrl: link, ...data })]));
  // The link in refImages and the file in output end up as one and the same medium, so just one
  // entry is left.
  expect(mediaWith({})).toEqual([{ url: file, kind: 'image' }]);
  expect(mediaWith({ images: [file, 'asset:///root/images/b.png'] })).toHaveLength(2);
});

test('published prompts read as their author reads them', () => {
  // Covers both kinds of marks. A bound mention turns into @ and the name, and a capsule into its
  // body: '逆光' appears, its title '光' does not.
  const prompt = `${boundMentionText('小猫', 'node-1')} 在 ${capsuleText({ id: 'c', title: '光', body: '逆光' })}里`;
  expect(readableChain(chainOf({ prompt })).nodes[0]?.data.prompt).toBe('@小猫 在 逆光里');
});

test('a published work tells no names, and nothing of a picture that was disconnected or deleted', () => {
  const source = (id: string) => ({
    source: 'canvas-node',
    nodeId: id,
    imageUrl: `asset://${id}`,
    referenceName: `客户_${id}.jpg`,
  });
  // One reference for each fate: wired directly, reached through a group, no longer connected, and
  // without a node on the canvas. The made node still records all four, so its own fields can't
  // tell which may leave.
  const references = ['wired', 'grouped', 'cut', 'deleted'].map(source);
  const made = node('n', {
    prompt: '合影',
    image: 'asset://n',
    references,
    refNodeIds: references.map(({ nodeId }) => nodeId),
    refImages: references.map(({ imageUrl }) => imageUrl),
  });
  const picture = (id: string) =>
    node(id, { image: `asset://${id}`, prompt: `${id} 的提示词`, name: '客户' });
  const group = { id: 'g', type: 'group', position: { x: 0, y: 0 }, data: { label: '客户组' } } as const;
  // 'unused' lies in the connected group but is not among the references, so it must not leave
  // either.
  const grouped = [
    { ...picture('grouped'), parentId: 'g' },
    { ...picture('unused'), parentId: 'g' },
  ];
  const nodes = [made, picture('wired'), group, ...grouped, picture('cut')];
  const connections = [connect('wired', 'n'), connect('g', 'n')];
  // The same two steps as in the dialog: the first drops what isn't connected, the second removes
  // the names.
  const chain = readableChain(serializeChain('n', nodes, connections, { onlyConnected: true }));
  expect(chain.nodes.map(({ id }) => id)).toEqual(['n', 'wired', 'grouped']);
  expect(mediaOfChain(chain).map(({ url }) => url)).toEqual([
    'asset://n',
    'asset://wired',
    'asset://grouped',
  ]);
  // Searches the whole text, since '客户' stands in node names, file names and the group's label,
  // and the ids of lost pictures also occur in addresses and prompts.
  expect(JSON.stringify(chain)).not.toMatch(/客户|cut|deleted/);
});

// Each negative row fails for a reason of its own. The upload is done, but nothing shows that it
// was made here; the text has no medium at all. The bought work passes through fromTemplate,
// without any model.
test.each<[string, CanvasNodeData, boolean]>([
  ['a result', { image: 'i', status: 'success', apiModel: 'm' }, true],
  ['a run that has failed', { image: 'i', status: 'error', apiModel: 'm' }, false],
  ['an item of the library', { image: 'i', status: 'success', apiModel: 'Asset' }, false],
  ['an upload', { image: 'i', status: 'success' }, false],
  ['a text', { prompt: '猫', status: 'success', apiModel: 'm' }, false],
  ['a work that was bought', { image: 'i', status: 'success', fromTemplate: true, templateId: 't' }, true],
])('%s: can be published is %s', (_, data, expected) => {
  expect(isGeneratedResult(node('n', data))).toBe(expected);
});

test('a work that was bought names the model of its chain as the menus do', () => {
  expect(modelNameOf({ apiModel: 'parlo-image-2-lp' })).toBe('全能图片G2（低价）');
  // A model that the catalogue doesn't know keeps its raw id, and no data at all gives an empty
  // text.
  expect([modelNameOf({ apiModel: 'gone' }), modelNameOf()]).toEqual(['gone', '']);
});

test('a submission follows what the plaza says of it', () => {
  const stored = { templateId: ' t ', reviewStatus: 'pending', kind: 'sale', at: 1, takenDown: true };
  // An unknown listing status costs only that field, and the id loses its blanks. An unknown
  // review status, two lines on, makes the whole record unusable.
  const submission = readMktSubmission({ ...stored, listingStatus: 'gone' });
  expect(submission).toEqual({ ...stored, templateId: 't' });
  expect(readMktSubmission({ ...stored, reviewStatus: 'lost' })).toBeNull();
  const work = { id: 't', review_status: 'pending' } as MktWork;
  if (!submission) return expect.unreachable();
  // The work has no taken_down_at here, which says nothing, so the stored takenDown: true stands.
  // The null below does say something: the work is back, and takenDown turns false.
  expect(diffMktSubmission(submission, [work])).toBeNull();
  expect(
    diffMktSubmission(submission, [{ ...work, review_status: 'approved', taken_down_at: null }]),
  ).toEqual({ reviewStatus: 'approved', takenDown: false });
});
