/** A key press in the story of a large novel whose pages were all drawn again and again, and one in a bare text area. */

import { node } from '@tests/builders/canvas';
import { newPicture } from '@tests/journeys/mediaFiles';
import { button, logIn, openProjectWith } from '@tests/journeys/steps';
import type { Page } from 'playwright';
import { createComicProject } from '@/workbenches/comic/project/comicProject';
import type { ComicPage, ComicProject } from '@/workbenches/comic/records';
import { serveBuiltPage } from './builtPage';
import { timeTyping } from './keyPresses';
import { measureInTurns, printVerdict } from './measure';
import { startStudio } from './studio';

const chapters = 20;
const pagesOfChapter = 10;
const redraws = 3;
/**
 * Each line has 25 characters with its line break, so a chapter's story is 5,000 characters long.
 */
const story = '每天傍晚，守塔人点亮灯，等一艘再也没有回来的船。\n'.repeat(200);
/** As long as the prompts of pages with many characters. */
const prompt = '竖版静态漫画，画面完整、分格清晰，人物形象与其他页面保持一致。'.repeat(140);

const { folder, sandbox, host, browser, stop } = await startStudio();
/**
 * One picture serves for the pages and their histories, so the novel's weight lies in its records
 * and not in picture files.
 */
const { url: image } = await newPicture({ folder }, '灯塔', { width: 768, height: 1024 });

/**
 * Page numbers start again at 1 in each chapter, so the id joins both: page 3 of the second
 * chapter is chapter-2-3, and its history ids run from chapter-2-3-0 to chapter-2-3-2.
 */
function drawnPage(chapterId: string, pageNo: number): ComicPage {
  const id = `${chapterId}-${pageNo}`;
  return {
    id,
    pageNo,
    chapterId,
    image,
    status: 'done',
    storyboard: { scene: `第 ${pageNo} 幕，海边灯塔`, dialogue: '走吧。' },
    history: Array.from({ length: redraws }, (_, redraw) => ({
      id: `${id}-${redraw}`,
      image,
      promptSnapshot: prompt,
      source: '生成',
      createdAt: redraw,
    })),
  };
}

function novel(): ComicProject {
  const comic = createComicProject();
  const list = Array.from({ length: chapters }, (_, index) => ({
    id: `chapter-${index + 1}`,
    chapterNo: index + 1,
    title: `第 ${index + 1} 章`,
    content: story,
    status: 'done' as const,
  }));
  // What the novel does not set stays as createComicProject made it. Twenty chapters of ten pages
  // give 200 pages and 600 history entries, each with the long prompt.
  return {
    ...comic,
    meta: { ...comic.meta, title: '灯塔', workMode: 'long', chapters: list },
    pages: list.flatMap(({ id }) =>
      Array.from({ length: pagesOfChapter }, (_, index) => drawnPage(id, index + 1)),
    ),
  };
}

async function openStory(): Promise<Page> {
  const page = await browser.newPage({ viewport: { width: 1400, height: 900 } });
  await page.goto(await host.address());
  await logIn({ page, sandbox });
  const comic = node(
    'comic',
    { nodeKind: 'comic', comic: novel() },
    { at: [0, 0], style: { width: 420, height: 320 } },
  );
  await openProjectWith({ page, folder }, { nodes: [comic] });
  await button({ page }, '打开').click();
  // The click leaves the focus in the story's field, where key presses then go.
  await page.getByRole('textbox', { name: '故事内容' }).click();
  return page;
}

const bareField = await serveBuiltPage('comic.page.html');

async function openBareField(): Promise<Page> {
  const page = await browser.newPage({ viewport: { width: 1400, height: 900 } });
  await page.goto(bareField.address);
  const field = page.getByRole('textbox', { name: '故事内容' });
  // The same text as in a chapter, so both fields hold equally long content when the typing
  // starts.
  await field.fill(story);
  await field.click();
  return page;
}

try {
  const written = await openStory();
  const bare = await openBareField();
  // Both pages are open before the first measurement, so loading a project does not count as
  // typing time.
  const { ours, theirs, ratio } = await measureInTurns(
    () => timeTyping(written),
    () => timeTyping(bare),
  );
  printVerdict(
    `comic: key press to paint in the story of a novel of ${chapters * pagesOfChapter} pages: ${ratio.toFixed(2)} × ` +
      `a bare text area (limit 1.5; ${ours.toFixed(1)} ms, ${theirs.toFixed(1)} ms at the 95th percentile)`,
    ratio <= 1.5,
  );
} finally {
  await bareField.stop();
  await stop();
}
