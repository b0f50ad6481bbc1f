/*
 * Tests the pure parts behind the comic's exports: page numbering, file names, the voice-over
 * text, log times, and the merge of cleaned pictures. Small builders make pages and comics, with
 * fields overridden where a case needs it. No host and no rendering is involved; the merge is
 * called directly with data and an outcome.
 */
import { expect, test } from 'vitest';
import { createComicProject, readComic } from '../project/comicProject';
import { pageEditDraft, withPageEdit } from '../project/pageEdit';
import type { ComicPage, ComicProject } from '../records';
import { exportedPages, pageFileName } from './exportedComic';
import { logTime } from './logs/logTime';
import { buildVoiceoverText } from './voiceoverText';
import { watermarkWork } from './watermark/watermarkWork';

const page = (id: string, pageNo: number, fields: Partial<ComicPage> = {}): ComicPage => ({
  id,
  pageNo,
  storyboard: { scene: `${id}的画面` },
  status: 'done',
  history: [],
  ...fields,
});

/**
 * The title is emptied unless `meta` sets one, so that the fallbacks for untitled comics are used.
 */
const comicOf = (pages: ComicPage[], meta: Partial<ComicProject['meta']> = {}): ComicProject => {
  const comic = createComicProject();
  return { ...comic, pages, meta: { ...comic.meta, title: '', ...meta } };
};

const numbersOf = (comic: ComicProject) => exportedPages(comic).map(({ id, pageNo }) => [id, pageNo]);

test('a novel is numbered through its chapters, whatever order its lists have', () => {
  const chapters = [2, 1].map(chapterNo => ({
    id: `c${chapterNo}`,
    chapterNo,
    title: '',
    content: '',
    status: 'done' as const,
  }));
  // Stored numbers start anew in each chapter and have a gap at a2. Counting through closes it: a3
  // becomes 2 and b1 becomes 3. The page without a chapter drops out of the novel.
  const pages = [
    page('b2', 2, { chapterId: 'c2' }),
    page('a3', 3, { chapterId: 'c1' }),
    page('short', 1),
    page('b1', 1, { chapterId: 'c2' }),
    page('a1', 1, { chapterId: 'c1' }),
  ];
  expect(numbersOf(comicOf(pages, { workMode: 'long', chapters }))).toEqual([
    ['a1', 1],
    ['a3', 2],
    ['b1', 3],
    ['b2', 4],
  ]);
  // Outside a novel, numbers are changed just where they must be: 0 rises to 1, the second 2 moves
  // on to 3, and 5 stays although 4 is free.
  const short = [page('x', 2), page('y', 2), page('z', 0), page('w', 5)];
  expect(numbersOf(comicOf(short))).toEqual([
    ['z', 1],
    ['x', 2],
    ['y', 3],
    ['w', 5],
  ]);
});

test('the text of the voice-overs opens as Chinese everywhere', () => {
  const pages = [page('a', 1, { storyboard: { narration: '夜里，灯亮了。', dialogue: '小满：走吧。' } })];
  // Longer than 20 characters, so the expected heading shows where the text is cut when it stands
  // in for a missing title.
  const sourceText = '很久以前海边有一座灯塔里面住着一位老人和他的猫';
  expect(buildVoiceoverText(comicOf(pages, { sourceText }))).toBe(
    '\uFEFF项目：很久以前海边有一座灯塔里面住着一位老人和\n\n第 1 页\n旁白：夜里，灯亮了。\n台词·小满：走吧。\n',
  );
  // 60 characters are cut to 40 before the number is added, so the number survives a long title.
  expect(pageFileName(comicOf([], { title: '长'.repeat(60) }), 12)).toBe(`${'长'.repeat(40)}_第12页`);
});

test('a cleaned picture doesn’t replace one that came meanwhile', () => {
  // `replaced.image` names the picture that the cleaning started from. Page a still shows it and
  // takes the clean one; page b shows `redrawn`, so nothing changes and the merge gives
  // `undefined`.
  const replaced = { id: 'h', image: 'marked', promptSnapshot: '', source: '去水印', createdAt: 1 };
  const outcome = (id: string) => ({ page: { id, image: 'clean', replaced }, logs: [] });
  const data = { comic: comicOf([page('a', 1, { image: 'marked' }), page('b', 2, { image: 'redrawn' })]) };
  const after = watermarkWork.merge(data as never, outcome('a'))?.comic as ComicProject;
  expect(after.pages[0]).toMatchObject({ image: 'clean', history: [replaced] });
  expect(watermarkWork.merge(data as never, outcome('b'))).toBeUndefined();

  // It is made from what the marked one was: with its former words, the page isn't to be drawn again.
  const comic = readComic({ comic: comicOf([page('a', 1, { image: 'marked', status: 'done' })]) });
  const [drawn] = comic.pages as [ComicPage];
  // The scene is edited after the drawing, so the page is stale before its cleaned picture lands,
  // and must still be stale afterwards.
  const edited = withPageEdit(drawn, { ...pageEditDraft(drawn), scene: '山上' });
  const cleaned = readComic(watermarkWork.merge({ comic: { ...comic, pages: [edited] } }, outcome('a')));
  // Putting the drawn storyboard back makes the page `done` again, which works only if the merge
  // carried `madeFrom` over to the clean picture.
  const pages = cleaned.pages.map(now => ({ ...now, storyboard: drawn.storyboard }));
  expect(cleaned.pages[0]?.status).toBe('stale');
  expect(readComic({ comic: { ...cleaned, pages } }).pages[0]?.status).toBe('done');
});

test('times are told by the clock, and by their day when that is over', () => {
  // Months count from 0 in `Date`, so 2 is March. The month is told without a leading zero and the
  // day with one: 3-07.
  const now = new Date(2026, 2, 7, 9, 5, 3);
  expect(logTime(now.getTime(), now)).toBe('09:05:03');
  expect(logTime(now.getTime(), new Date(2026, 2, 8))).toBe('3-07 09:05');
});
