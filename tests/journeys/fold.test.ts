/*
 * Folds cards on the canvas and follows the deck through its life: flipping, moving, unfolding,
 * browsing in a strip, merging into a multi-stack and coming apart again. One studio and one set
 * of pictures serve all tests, but each test opens its own project, with decks made by hand or
 * built straight into the document. Gestures go through the mouse and keyboard; what they did is
 * read mainly from the document, as the nodes that are not hidden and their positions.
 */
import { connect, node } from '@tests/builders/canvas';
import type { Locator } from 'playwright';
import { expect, test } from 'vitest';
import type { CanvasNode, CanvasNodeData } from '@/canvas/model/records';
import { newFilm, newPicture, newSound } from './mediaFiles';
import {
  button,
  drag,
  menuRow,
  nodeOnCanvas,
  openProjectWith,
  patience,
  readDocument,
  readNode,
  screenshot,
  switchTheme,
} from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const { page } = studio;

/**
 * A place in this list picks both the name and the picture of a card, so the tests can find cards
 * by these words.
 */
const names = ['山谷', '海岸', '森林', '沙漠', '雪原', '城市', '港口'];
const images = await Promise.all(names.map(name => newPicture(studio, name, { width: 400, height: 400 })));

const picture = (id: string, place: number, at: [number, number]) =>
  node(id, { name: names[place], image: images[place]?.url, status: 'success', modelName: '香蕉' }, { at });

/** The nodes, folded under the first. */
function deck(...[host, ...members]: [CanvasNode, ...CanvasNode[]]): CanvasNode[] {
  // The host lists its members in their order, and each member points back to it and is hidden;
  // the two sides must agree. deck(a, a2) gives a host with memberIds ['a2'], anchored where it
  // stands.
  const foldStack = { memberIds: members.map(({ id }) => id), anchor: host.position };
  const marked = (card: CanvasNode, marks: CanvasNodeData) => ({ ...card, data: { ...card.data, ...marks } });
  return [
    marked(host, { foldStack }),
    ...members.map(card => ({ ...marked(card, { foldedInto: host.id }), hidden: true })),
  ] as CanvasNode[];
}

async function open(project: Parameters<typeof openProjectWith>[1], zoom: number) {
  await openProjectWith(studio, project);
  await page.evaluate(given => TavrelDeveloper?.document.setViewport(given), { x: 120, y: 130, zoom });
  // The mouse distances in the tests depend on the zoom, so nothing goes on before the document
  // has it.
  await expect.poll(async () => (await readDocument(studio)).viewport.zoom, patience).toBe(zoom);
}

async function centre(target: Locator, dx = 0, dy = 0): Promise<[number, number]> {
  // A trial hover moves no mouse, but waits until the target is visible and has stopped moving.
  // The box read next is then not one from the middle of an animation.
  await target.hover({ trial: true });
  const { x = 0, y = 0, width = 0, height = 0 } = (await target.boundingBox()) ?? {};
  return [x + width / 2 + dx, y + height / 2 + dy];
}

const dragBy = async (target: Locator, dx: number, dy: number) =>
  drag(studio, await centre(target), await centre(target, dx, dy));

const top = (id: string) => nodeOnCanvas(studio, id).locator('[data-role="0"]');
const strip = page.locator('.fold-strip');
const grid = page.locator('.fold-grid-panel');
/**
 * Ids come in document order, which the comparisons below rely on.
 */
const shown = async () =>
  (await readDocument(studio)).nodes.filter(({ hidden }) => !hidden).map(({ id }) => id);
const positionOf = async (id: string) => (await readNode(studio, id))?.position;
const undo = () => page.keyboard.press('Control+z');

async function foldSelected(...ids: string[]) {
  for (const id of ids) await nodeOnCanvas(studio, id).click({ modifiers: ['Control'] });
  await button(studio, '折叠').first().click();
  await menuRow(studio, '折叠选中').click();
}

test('nodes fold into a deck that flips, moves, and unfolds where there is room', async () => {
  const nodes = [picture('a', 0, [0, 0]), picture('b', 1, [450, 0]), picture('c', 2, [900, 0])];
  await open(
    { nodes: [...nodes, picture('other', 3, [1400, 350])], connections: [connect('b', 'other')] },
    0.5,
  );
  await foldSelected('a', 'b', 'c');
  expect(await shown()).toEqual(['a', 'other']);
  // One undo brings all the cards back, and the redo after it leaves the deck for the rest of the
  // test.
  await undo();
  expect(await shown()).toHaveLength(4);
  await page.keyboard.press('Control+y');

  // A drag that begins sideways flips to the next card and leaves the deck where it is.
  await dragBy(top('a'), -110, 0);
  await top('a').getByText('2/3').waitFor();
  expect(await positionOf('a')).toEqual({ x: 0, y: 0 });
  await screenshot(studio, 'fold-deck');

  // A drag that begins downwards moves the deck, here so far that its last card would land on the other node.
  const [x, y] = await centre(top('a'));
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(x, y + 30, { steps: 4 });
  await page.mouse.move(x + 200, y + 100, { steps: 4 });
  await page.mouse.up();
  // At zoom 0.5 the 200 pixels are 400 units on the canvas. The lower bound leaves room for the
  // part of the drag that passes before the deck starts to follow.
  expect((await positionOf('a'))?.x).toBeGreaterThan(350);

  await button(studio, '展开').click();
  const warning = page.getByText('与其它节点重叠，拖到空白处放置');
  await warning.waitFor();
  await screenshot(studio, 'fold-unfold-preview');
  // Escape gives up the unfolding: the cards are still folded, and the next click starts a new
  // preview.
  await page.keyboard.press('Escape');
  expect(await shown()).toEqual(['a', 'other']);
  await button(studio, '展开').click();
  // Moves the preview 300 units left and 240 up, clear of the other node, and dropping it there
  // completes the unfolding.
  await dragBy(page.locator('[data-state=danger]'), -150, -120);
  expect(await shown()).toHaveLength(4);
  const [a, c] = [await positionOf('a'), await positionOf('c')];
  // The cards keep their arrangement wherever they are put down: c started 900 to the right of a
  // in the same row.
  expect([(c?.x ?? 0) - (a?.x ?? 0), c?.y]).toEqual([expect.closeTo(900), expect.closeTo(a?.y ?? 0)]);
  await screenshot(studio, 'fold-recollapse');

  await button(studio, '收起').click();
  expect(await shown()).toEqual(['a', 'other']);
});

test('a strip shows every card: to flip to, to preview, to play and to take out', async () => {
  const [film, sound] = await Promise.all([newFilm(studio, '浪'), newSound(studio, '旁白')]);
  const cards = deck(
    picture('a', 0, [0, 0]),
    picture('b', 1, [400, 400]),
    node('text', { mode: 'TEXT', name: '分镜', prompt: '清晨，雾气从山谷升起。\n镜头缓缓推近。' }),
    node('sound', { mode: 'AUDIO', name: '旁白', audio: sound.url }),
    node('film', { mode: 'VIDEO', name: '浪', video: film.url }),
    node('empty', { configNode: true }),
    picture('c', 2, [800, 400]),
  );
  await open({ nodes: cards }, 0.9);
  const card = (name: string) => strip.getByRole('figure', { name });
  await top('a').click();
  await page.locator('.fold-strip[data-phase=open]').waitFor();
  // Its 「重新生成」 would lie over the deck's 「展开」.
  expect(await page.getByRole('region', { name: '生成信息' }).count()).toBe(0);
  // The deck opens on its first card, so there is nothing to flip back to.
  expect(await button(studio, '往前翻').isDisabled()).toBe(true);
  await card('海岸').click();
  await top('a').getByText('2/7').waitFor();
  await card('分镜').hover();
  await page.getByRole('tooltip').getByText('所在：山谷折叠堆，第 3/7 张').waitFor();
  await screenshot(studio, 'fold-strip');

  await card('分镜').dblclick();
  await page.getByRole('dialog').getByText('镜头缓缓推近').waitFor();
  await page.keyboard.press('Escape');
  await card('旁白').getByRole('button', { name: '播放' }).click();
  await top('a').getByRole('button', { name: '暂停' }).waitFor();
  // The sound started from the strip is paused from the deck. Both must share one player, or it
  // could be heard twice.
  expect(await page.locator('audio').count()).toBe(1);

  await card('海岸').dblclick();
  await page.locator('.lightbox').waitFor();
  // One step leads from card 2 to card 7, because the text, sound, film and empty card between
  // them are no pictures. The deck flips along with the lightbox.
  await page.keyboard.press('ArrowRight');
  await top('a').getByText('7/7').waitFor();
  await page.keyboard.press('Escape');
  await expect.poll(() => button(studio, '往后翻').isDisabled(), patience).toBe(true);

  await button(studio, '换行显示').click();
  await switchTheme(studio, 'light');
  await screenshot(studio, 'fold-strip-wrapped');
  await switchTheme(studio, 'dark');
  // Sideways the card stays within the strip, so nothing is taken out.
  await dragBy(card('海岸'), 300, 0);
  expect(await shown()).toEqual(['a']);
  // The host card leaves, and the strip stays open on the next.
  await dragBy(card('山谷'), -200, 330);
  expect(await shown()).toEqual(['a', 'b']);
  await strip.getByText('海岸折叠堆').waitFor();
  // Six of the seven cards remain, and the one on top is still the last.
  await top('b').getByText('6/6').waitFor();
  await undo();
  // The undo makes a the host again, and the strip that had moved on to b's deck closes.
  expect(await shown()).toEqual(['a']);
  await strip.waitFor({ state: 'detached' });
});

test('decks merge into a multi-stack, whose grid opens one and lets another go', async () => {
  const nodes = [
    ...deck(picture('a', 0, [0, 0]), picture('a2', 1, [0, 900])),
    ...deck(picture('b', 2, [400, 0]), picture('b2', 3, [400, 900]), picture('b3', 4, [800, 900])),
    ...deck(picture('c', 5, [800, 0]), picture('c2', 6, [1200, 900])),
  ];
  await open({ nodes }, 0.9);
  await top('c').waitFor();
  await screenshot(studio, 'fold-decks');
  await foldSelected('a', 'b', 'c');
  expect(await shown()).toEqual(['a']);
  await top('a').click();
  await screenshot(studio, 'fold-grid');

  // A tile is a deck of its own, and its top card is what can be clicked and dragged.
  const tile = (name: string) =>
    grid.getByRole('figure').filter({ hasText: name }).locator('[data-role="0"]');
  await tile('森林').click();
  await grid.getByText('森林折叠堆').waitFor();
  await screenshot(studio, 'fold-grid-row');
  await button(studio, '返回').click();
  // Pulling a's tile out of the grid takes its whole deck along. The decks of b and c stay
  // together under b, with 3 + 2 cards.
  await dragBy(tile('山谷'), 40, 230);
  expect(await shown()).toEqual(['a', 'b']);
  await nodeOnCanvas(studio, 'b').getByText('2 堆 / 5 张').waitFor();

  await nodeOnCanvas(studio, 'b').getByRole('button', { name: '取消' }).click();
  // Letting the multi-stack go gives back single decks, with b at the place it had before the
  // merge.
  expect([await shown(), await positionOf('b')]).toEqual([['a', 'b', 'c'], { x: 400, y: 0 }]);
  // The first undo joins b and c again, the second puts a's deck back in, so all is under a as
  // after the merge.
  await undo();
  await undo();
  expect([await shown(), await positionOf('a')]).toEqual([['a'], { x: 0, y: 0 }]);
});
