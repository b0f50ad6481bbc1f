/*
 * Runs one set of nodes through the search list and the generation history, and checks which are
 * found, by what text and under which kind. A separate case checks how a mention reads in the
 * prompt.
 */
import { group, node } from '@tests/builders/canvas';
import { expect, test } from 'vitest';
import { boundMentionText } from '@/canvas/model/mentions/parseMentions';
import { listGenerationHistory } from '../rails/history/historyItems';
import { filterSearchItems, listSearchItems } from './searchItems';

/**
 * Two nodes are hidden, but only the retouch draft is missing from the results: being hidden alone
 * does not keep "card" out.
 */
const nodes = [
  { ...group('group'), data: { label: ' ' } },
  node('picture', { image: 'a.png', prompt: 'Film, night', draftPrompt: ' Sunset ' }),
  node('failed', { image: 'b.png', status: 'error', autoName: '图片2' }),
  node('config', { mode: 'TEXT', configNode: true }),
  node('text', { mode: 'TEXT', prompt: '日落' }),
  node('draft', { image: 'c.png', retouchDraftOf: 'picture' }, { hidden: true }),
  node('card', { video: 'd.mp4', name: '日落', foldedInto: 'picture' }, { hidden: true }),
  node('sound', { audio: 'e.mp3', fileName: '海浪.mp3' }),
  node('songs', { nodeKind: 'music' }),
];

// The picture is found by its draft prompt and by its older prompt, regardless of case and outer
// spaces. The failed node has an image, yet the image chip leaves it out.
test.each([
  ['all', '', ['group', 'picture', 'failed', 'config', 'text', 'card', 'sound', 'songs']],
  ['all', '音乐', ['songs']],
  ['all', ' sunSET', ['picture']],
  ['all', 'night', ['picture']],
  ['all', '分组', ['group']],
  ['all', '图片2', ['failed']],
  ['all', '海浪', ['sound']],
  ['image', '', ['picture']],
  ['other', '', ['config']],
  ['video', '日落', ['card']],
] as const)('%s with "%s" finds %j', (kind, query, ids) => {
  expect(filterSearchItems(listSearchItems(nodes), kind, query).map(({ nodeId }) => nodeId)).toEqual(ids);
});

test('a mention is found by its name, and shows no id', () => {
  const draftPrompt = `让${boundMentionText('小满', 'canvas-node:girl:0')} 走来`;
  expect(listSearchItems([node('film', { draftPrompt })])[0]?.prompt).toBe('让@小满 走来');
});

// The expected order is the reverse of the array, and the failed image belongs to it.
test('the history lists media newest first, without drafts', () => {
  expect(listGenerationHistory(nodes).map(({ nodeId, tab, thumb }) => [nodeId, tab, thumb])).toEqual([
    ['sound', 'audio', undefined],
    ['card', 'video', 'd.mp4'],
    ['failed', 'image', 'b.png'],
    ['picture', 'image', 'a.png'],
  ]);
});
