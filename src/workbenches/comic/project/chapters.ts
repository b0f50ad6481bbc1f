import { filterList, keepList, mapList } from '@/canvas/model/lists';
import { oncePer } from '@/common/oncePer';
import type {
  ComicChapter,
  ComicChapterStatus,
  ComicMeta,
  ComicPage,
  ComicPlanFields,
  ComicProject,
} from '../records';
import { inBookOrder } from './comicProject';
import type { ComicChange, ComicPatch } from './patch';

/**
 * The part of a comic that is worked on: a chapter, by its id, or the short story. Each has its own pages and
 * characters. `noChapter` is a novel whose first chapter doesn't exist yet.
 */
export type ComicScope = string;
export const shortStory: ComicScope = 'short';
export const noChapter: ComicScope = 'none';

const planFields = [
  'outline',
  'tags',
  'worldAnchors',
  'storyType',
  'emotion',
] as const satisfies (keyof ComicPlanFields)[];

const planOf = (from: ComicPlanFields): ComicPlanFields =>
  Object.fromEntries(planFields.filter(field => field in from).map(field => [field, from[field]]));

export const inChapterOrder = (chapters: readonly ComicChapter[]): ComicChapter[] =>
  chapters.toSorted((a, b) => a.chapterNo - b.chapterNo);

/** The chapter that is edited in the long mode. */
export function resolveActiveChapter({ meta }: Pick<ComicProject, 'meta'>): ComicChapter | undefined {
  return meta.chapters.find(({ id }) => id === meta.activeChapterId) ?? inChapterOrder(meta.chapters)[0];
}

/** The scope that the workbench shows. */
export function activeScope(comic: Pick<ComicProject, 'meta'>): ComicScope {
  if (comic.meta.workMode !== 'long') return shortStory;
  return resolveActiveChapter(comic)?.id ?? noChapter;
}

const scopeOfItem = ({ chapterId }: { chapterId?: string }): ComicScope => chapterId || shortStory;

/** Which scope each page belongs to. */
export const scopeOfPage = (page: Pick<ComicPage, 'chapterId'>): ComicScope => scopeOfItem(page);

const viewsOf = oncePer((_: ComicProject) => new Map<ComicScope, ComicProject>());

/** The comic with only the scope's own pages, characters and plan. Equal arguments give the same object. */
export function scopeComic(comic: ComicProject, scope: ComicScope): ComicProject {
  const views = viewsOf(comic);
  const view = views.get(scope) ?? viewOf(comic, scope);
  views.set(scope, view);
  return view;
}

const ownItems = oncePer((_: object) => new Map<ComicScope, unknown[]>());

/** The scope's items. The same list gives the same result, so that typing doesn't draw unchanged items again. */
function ofScope<Item extends { chapterId?: string }>(items: Item[], scope: ComicScope): Item[] {
  const known = ownItems(items);
  const own = known.get(scope) ?? filterList(items, item => scopeOfItem(item) === scope);
  known.set(scope, own);
  return own as Item[];
}

function viewOf(comic: ComicProject, scope: ComicScope): ComicProject {
  const own = {
    pages: ofScope(comic.pages, scope),
    characters: ofScope(comic.characters, scope),
  };
  if (scope === shortStory) return { ...comic, ...own };
  const chapter = comic.meta.chapters.find(({ id }) => id === scope);
  const { outline, tags, worldAnchors, storyType, emotion, ...meta } = comic.meta;
  return {
    ...comic,
    ...own,
    meta: { ...meta, ...(chapter && planOf(chapter)), sourceText: chapter?.content ?? '' },
  };
}

/** The whole list with the scope's items replaced, each in the place of an earlier one as far as there are any. */
function replaceItems<Item extends { chapterId?: string }>(
  items: Item[],
  scope: ComicScope,
  replacement: readonly Item[],
): Item[] {
  const owned = replacement.map(item => {
    if (scopeOfItem(item) === scope) return item;
    const { chapterId, ...rest } = item;
    return (scope === shortStory ? rest : { ...rest, chapterId: scope }) as Item;
  });
  const kept = items.flatMap(item => (scopeOfItem(item) === scope ? owned.splice(0, 1) : item));
  return keepList(items, [...kept, ...owned]);
}

function chapterMeta(meta: ComicMeta, scope: ComicScope, written: ComicMeta): ComicMeta {
  const chapters = mapList(meta.chapters, chapter => {
    if (chapter.id !== scope) return chapter;
    const update: ComicChapter = { ...chapter, ...planOf(written) };
    if ('sourceText' in written) {
      update.content = written.sourceText ?? '';
      // The plan no longer matches the text.
      if (update.content !== chapter.content && chapter.outline?.trim()) update.status = 'draft';
    }
    return update;
  });
  const { outline, tags, worldAnchors, storyType, emotion, sourceText, ...shared } = written;
  const own = { ...planOf(meta), ...('sourceText' in meta && { sourceText: meta.sourceText }) };
  return { ...shared, ...own, title: meta.title, chapters };
}

/** Whether the scope exists: its chapter may have been deleted. */
export const hasScope = ({ meta }: Pick<ComicProject, 'meta'>, scope: ComicScope): boolean =>
  scope === shortStory || scope === noChapter || meta.chapters.some(({ id }) => id === scope);

/** Turns a patch of one scope into a patch of the whole comic. Nothing when the scope's chapter is gone. */
export function patchFromScope(
  comic: ComicProject,
  scope: ComicScope,
  change: ComicChange,
): ComicPatch | undefined {
  const isChapter = scope !== shortStory && scope !== noChapter;
  if (!hasScope(comic, scope)) return undefined;
  const patch = typeof change === 'function' ? change(scopeComic(comic, scope)) : change;
  if (!patch) return undefined;
  const { pages, characters, meta, ...shared } = patch;
  if (scope === noChapter) return { ...shared, ...(meta && { meta: chapterMeta(comic.meta, scope, meta) }) };
  return {
    ...shared,
    ...(pages && { pages: replaceItems(comic.pages, scope, pages) }),
    ...(characters && { characters: replaceItems(comic.characters, scope, characters) }),
    ...(meta && { meta: isChapter ? chapterMeta(comic.meta, scope, meta) : meta }),
  };
}

const numberedTitle = (chapterNo: number) => `第 ${chapterNo} 章`;

/** Numbers the chapters from 1 in the given order. Titles like "第 2 章" follow the new numbers. */
export const renumberChapters = (chapters: ComicChapter[]): ComicChapter[] =>
  mapList(chapters, (chapter, index) => {
    const chapterNo = index + 1;
    if (chapter.chapterNo === chapterNo) return chapter;
    const isNumber = chapter.title === numberedTitle(chapter.chapterNo);
    return { ...chapter, chapterNo, title: isNumber ? numberedTitle(chapterNo) : chapter.title };
  });

export function setChapterStatus(
  { meta }: Pick<ComicProject, 'meta'>,
  chapterId: string,
  status: ComicChapterStatus,
): ComicPatch {
  const chapters = mapList(meta.chapters, chapter =>
    chapter.id === chapterId && chapter.status !== status ? { ...chapter, status } : chapter,
  );
  return { meta: chapters === meta.chapters ? meta : { ...meta, chapters } };
}

export function countChapterPages({ pages }: Pick<ComicProject, 'pages'>, chapterId: string) {
  const own = pages.filter(page => page.chapterId === chapterId);
  return {
    pageCount: own.length,
    generatedCount: own.filter(({ status }) => status === 'done').length,
  };
}

/** Adds a chapter at the end and opens it for editing. A short comic becomes a long one. */
export function addChapter({ meta }: Pick<ComicProject, 'meta'>): { meta: ComicMeta; chapter: ComicChapter } {
  const chapters = renumberChapters(inChapterOrder(meta.chapters));
  const chapterNo = chapters.length + 1;
  const chapter: ComicChapter = {
    id: `chapter_${Date.now().toString(36)}_${chapterNo}`,
    chapterNo,
    title: numberedTitle(chapterNo),
    content: '',
    status: 'draft',
  };
  return {
    chapter,
    meta: { ...meta, workMode: 'long', chapters: [...chapters, chapter], activeChapterId: chapter.id },
  };
}

/** Makes the short story the first chapter, with its pages and characters. Nothing when there is no short story. */
export function adoptShortStory({ meta, pages, characters }: ComicProject): ComicPatch | undefined {
  const { outline, tags, worldAnchors, storyType, emotion, sourceText = '', ...shared } = meta;
  const isShort = (item: { chapterId?: string }) => scopeOfItem(item) === shortStory;
  const isDrawn = pages.some(isShort);
  if (!sourceText.trim() && !isDrawn) return undefined;
  const chapterId = `chapter_${Date.now().toString(36)}_0`;
  const chapter: ComicChapter = {
    ...planOf(meta),
    id: chapterId,
    chapterNo: 0,
    title: numberedTitle(0),
    content: sourceText,
    status: isDrawn ? 'done' : 'draft',
  };
  const chapters = renumberChapters([chapter, ...inChapterOrder(meta.chapters)]);
  return {
    meta: { ...shared, workMode: 'long', chapters, activeChapterId: chapterId },
    pages: mapList(pages, page => (isShort(page) ? { ...page, chapterId } : page)),
    characters: mapList(characters, character =>
      isShort(character) ? { ...character, chapterId } : character,
    ),
  };
}

/** Moves the dragged chapter to the target's place. */
export function moveChapter(
  { meta }: Pick<ComicProject, 'meta'>,
  draggedId: string,
  targetId: string | undefined,
): ComicPatch | undefined {
  const chapters = inChapterOrder(meta.chapters);
  const from = chapters.findIndex(({ id }) => id === draggedId);
  const to = chapters.findIndex(({ id }) => id === targetId);
  const dragged = chapters[from];
  if (!dragged || to < 0 || from === to) return undefined;
  const moved = chapters.toSpliced(from, 1).toSpliced(to, 0, dragged);
  return { meta: { ...meta, chapters: renumberChapters(moved) } };
}

/** Deletes a chapter with its pages and characters. The nearest chapter is edited next. */
export function deleteChapter(comic: ComicProject, chapterId: string): ComicPatch | undefined {
  const { meta, pages, characters } = comic;
  const deleted = meta.chapters.find(({ id }) => id === chapterId);
  if (!deleted) return undefined;
  const left = inChapterOrder(meta.chapters.filter(chapter => chapter !== deleted));
  const distance = ({ chapterNo }: ComicChapter) => Math.abs(chapterNo - deleted.chapterNo);
  // The sort is stable: of two equally near chapters, the earlier one is taken.
  const [nearest] = left.toSorted((a, b) => distance(a) - distance(b));
  const active = left.find(({ id }) => id === meta.activeChapterId) ?? nearest;
  return {
    meta: { ...meta, chapters: renumberChapters(left), activeChapterId: active?.id },
    pages: pages.filter(page => page.chapterId !== chapterId),
    characters: characters.filter(character => character.chapterId !== chapterId),
  };
}

/** Every page in reading order, through all chapters. In short mode: those of the short story. */
export function pagesInReadingOrder({ meta, pages }: Pick<ComicProject, 'meta' | 'pages'>): ComicPage[] {
  const scopes = new Set(meta.workMode === 'long' ? meta.chapters.map(({ id }) => id) : [shortStory]);
  return inBookOrder(
    meta,
    pages.filter(page => scopes.has(scopeOfPage(page))),
  );
}
