import { keepList, mapList } from '@/canvas/model/lists';
import { withoutUndefined } from '@/canvas/model/nodeData';
import { makeOriginality } from '@/canvas/model/originality/nodeOriginality';
import { isEqual } from '@/canvas/model/plainValues';
import type { CanvasNodeData } from '@/canvas/model/records';
import { isRecord } from '@/common/isRecord';
import { maskSecrets } from '@/common/redact';
import { spokenAs } from '../cast/voiceSegments';
import type {
  ComicLogEntry,
  ComicLogLevel,
  ComicMeta,
  ComicNodeSummary,
  ComicPage,
  ComicPageStatus,
  ComicProject,
  ComicSettings,
} from '../records';
import { isPageInputs, withMarks } from './madeFrom';
import { pageTexts } from './pageEdit';

export const untitledComic = '未命名漫画';
export const defaultPlanKey = 'single_dialogue';
export const defaultStyleId = 'style_dark';
const keptLogs = 500;

export const pageStatusLabels: Record<ComicPageStatus, string> = {
  draft: '待生成',
  generating: '生成中',
  done: '已生成',
  error: '生成失败',
  stale: '待重新生成',
  aborted: '已中止',
};

export function createComicProject(): ComicProject {
  return {
    meta: {
      title: untitledComic,
      workMode: 'short',
      chapters: [],
      pagesMode: 'auto',
      plan: defaultPlanKey,
      styleId: defaultStyleId,
    },
    characters: [],
    assets: [],
    pages: [],
    logs: [],
    settings: {},
    promptOverrides: {},
    promptTemplates: [],
  };
}

const emptyComic = createComicProject();

type Stored = Record<string, unknown>;

/** The record without those of these fields that hold something else than they should: prompts are made of them. */
function checked(record: Stored, fields: readonly string[], isGood: (value: unknown) => boolean): Stored {
  const broken = fields.filter(field => record[field] !== undefined && !isGood(record[field]));
  return broken.length === 0
    ? record
    : Object.fromEntries(Object.entries(record).filter(([field]) => !broken.includes(field)));
}

const isText = (value: unknown) => typeof value === 'string';
const isWords = (value: unknown) =>
  isRecord(value) && Object.values(value).every(words => Array.isArray(words) && words.every(isText));
const isLines = (value: unknown) =>
  Array.isArray(value) &&
  value.every(line => isRecord(line) && isText(line.line ?? '') && isText(line.speaker ?? ''));

/**
 * Completes a page whose empty fields another program has left out. A dropped page would be gone with the next change.
 */
function readPage(stored: Stored) {
  if (typeof stored.pageNo !== 'number') return undefined;
  const texts = checked(checked(stored, ['image', 'prompt'], isText), ['calledAs'], isWords);
  const page = checked(texts, ['madeFrom', 'chosenFor', 'drawing'], isPageInputs);
  const { history, task } = page;
  const storyboard = isRecord(page.storyboard)
    ? checked(checked(page.storyboard, pageTexts, isText), ['dialogueLines'], isLines)
    : {};
  const whole = {
    storyboard,
    history: Array.isArray(history) ? history : [],
    task: isRecord(task) ? checked(task, ['madeFrom'], isPageInputs) : undefined,
  };
  const isWhole = Object.entries(whole).every(([field, value]) => page[field] === value);
  return isWhole ? page : withoutUndefined({ ...page, ...whole });
}

/** Earlier versions didn't note a sound's words: the page's present ones are taken for them. */
const withVoicedAs = (page: ComicPage, { voiceover }: ComicSettings): ComicPage =>
  page.voiceoverAudio && !page.voicedAs ? { ...page, voicedAs: spokenAs(page, voiceover) } : page;

const namedTexts = ['image', 'description', 'styleDescription', 'content'];
const readNamed = (item: Stored) => {
  const named = checked(item, namedTexts, isText);
  return typeof item.name === 'string' ? named : { ...named, name: '未命名' };
};
const readChapter = (chapter: Record<string, unknown>) =>
  typeof chapter.chapterNo === 'number' ? chapter : undefined;

type ReadItem = (item: Record<string, unknown>) => object | undefined;

function listOf<Item>(value: unknown, read: ReadItem): Item[] {
  if (!Array.isArray(value)) return [];
  const items = value.flatMap(item => (isRecord(item) && typeof item.id === 'string' && read(item)) || []);
  return keepList(value, items) as Item[];
}

/**
 * Checks a stored comic, since a project file may come from anywhere. Missing and broken fields become those of a new
 * comic.
 */
function checkedComic(stored: Record<string, unknown>): ComicProject {
  const meta = isRecord(stored.meta) ? stored.meta : {};
  const settings = isRecord(stored.settings) ? stored.settings : {};
  return {
    ...(stored as unknown as ComicProject),
    meta: { ...emptyComic.meta, ...meta, chapters: listOf(meta.chapters, readChapter) },
    characters: listOf(stored.characters, readNamed),
    assets: listOf(stored.assets, readNamed),
    pages: mapList(listOf<ComicPage>(stored.pages, readPage), page => withVoicedAs(page, settings)),
    logs: Array.isArray(stored.logs) ? keepList(stored.logs, stored.logs.filter(isRecord)) : [],
    settings,
    promptOverrides: isRecord(stored.promptOverrides)
      ? (stored.promptOverrides as Record<string, string>)
      : {},
    promptTemplates: listOf(stored.promptTemplates, readNamed),
  };
}

/** Comics by the stored record that they were read from. */
const readComics = new WeakMap<object, ComicProject>();

/** The comic of a node; an empty one before the first change. The same data give the same record. */
export function readComic(data: CanvasNodeData | undefined): ComicProject {
  const stored = data?.comic;
  if (!isRecord(stored)) return emptyComic;
  let comic = readComics.get(stored);
  if (!comic) {
    comic = withMarks(checkedComic(stored));
    readComics.set(stored, comic);
  }
  return comic;
}

/** Pages of one chapter, or of the short story, in reading order. */
export const inPageOrder = (pages: readonly ComicPage[]): ComicPage[] =>
  pages.toSorted((a, b) => a.pageNo - b.pageNo);

/** Pages of several chapters in reading order. */
export function inBookOrder({ chapters }: Pick<ComicMeta, 'chapters'>, pages: readonly ComicPage[]) {
  const numbers = new Map(chapters.map(({ id, chapterNo }) => [id, chapterNo]));
  const chapterOf = ({ chapterId = '' }: ComicPage) => numbers.get(chapterId) ?? 0;
  return pages.toSorted((a, b) => chapterOf(a) - chapterOf(b) || a.pageNo - b.pageNo);
}

function statusOf(pages: readonly ComicPage[]): ComicNodeSummary['comicStatus'] {
  const has = (status: ComicPageStatus) => pages.some(page => page.status === status);
  if (has('generating')) return 'generating';
  if (has('error')) return 'error';
  return pages.length > 0 && pages.every(({ status }) => status === 'done') ? 'done' : 'idle';
}

export function summarizeComicProject({
  meta,
  pages,
}: Pick<ComicProject, 'meta' | 'pages'>): ComicNodeSummary {
  // In a novel `pageCount` is meant for one chapter, and a plan may have more pages than were asked for.
  const wanted = meta.pagesMode === 'custom' ? (meta.pageCount ?? 0) : 0;
  return {
    comicTitle: meta.title || untitledComic,
    comicPages: inBookOrder(meta, pages).flatMap(({ image }) => image || []),
    comicPageCount: Math.max(wanted, pages.length),
    comicDoneCount: pages.filter(({ status }) => status === 'done').length,
    comicStatus: statusOf(pages),
  };
}

/** The mark that the node's pictures were made here; nothing when the node has it already, or has no pictures. */
export function missingOriginality(
  { comicPages, originality: earlier }: CanvasNodeData,
  nodeId: string,
): Partial<CanvasNodeData> | undefined {
  const images = Array.isArray(comicPages) ? (comicPages as string[]) : [];
  const originality = makeOriginality('generated', 'generate', { images }, nodeId);
  return originality && !isEqual(originality, earlier) ? { originality } : undefined;
}

/** The node's fields for this comic. Unchanged values keep their identity, as this runs with each typed key. */
export function comicNodeData(
  comic: ComicProject,
  { comicPages }: CanvasNodeData = {},
): Partial<CanvasNodeData> {
  readComics.set(comic, comic);
  const summary = summarizeComicProject(comic);
  if (Array.isArray(comicPages)) summary.comicPages = keepList(comicPages, summary.comicPages);
  return { comic, ...summary };
}

/** Whether a page has a picture, or will have: one that is being drawn is paid for. */
const isGenerated = ({ status, image }: ComicPage) =>
  status === 'done' || status === 'generating' || Boolean(image);

export const findPage = ({ pages }: Pick<ComicProject, 'pages'>, pageId: string) =>
  pages.find(({ id }) => id === pageId);

export const hasGeneratedPages = ({ pages }: Pick<ComicProject, 'pages'>): boolean => pages.some(isGenerated);

let madeLogs = 0;

/** An entry for the comic's log, as of now. Secrets in the message are masked: logs are stored and shown. */
export function createComicLog(level: ComicLogLevel, message: string, pageNo?: number): ComicLogEntry {
  madeLogs += 1;
  const ts = Date.now();
  return {
    id: `log_${ts.toString(36)}_${madeLogs.toString(36)}`,
    ts,
    level,
    message: maskSecrets(message),
    ...(typeof pageNo === 'number' && { pageNo }),
  };
}

export const addComicLogs = (
  logs: ComicLogEntry[],
  entries: readonly ComicLogEntry[] = [],
): ComicLogEntry[] => (entries.length === 0 ? logs : [...logs, ...entries].slice(-keptLogs));

export const appendComicLog = (
  logs: ComicLogEntry[],
  ...entry: Parameters<typeof createComicLog>
): ComicLogEntry[] => addComicLogs(logs, [createComicLog(...entry)]);

let madeIds = 0;

/** A new id of a character, page or asset. */
export function comicId(prefix: 'char' | 'page' | 'asset'): string {
  madeIds += 1;
  const random = Math.random().toString(36).slice(2, 7);
  return `${prefix}_${Date.now().toString(36)}_${madeIds.toString(36)}${random}`;
}
