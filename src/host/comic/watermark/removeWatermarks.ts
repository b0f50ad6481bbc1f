/*
 * Removes watermarks from comic pages with an external program. The handler checks the request,
 * looks up the tool and the storage root, and hands over to `removeWatermarks`, which sends one
 * page after the other through `clean` and sorts the outcomes into cleaned, skipped and failed.
 * `clean` passes the picture through files in a folder of its own and stores the result as an
 * asset. A page that fails doesn't stop the others; a failure before the first page fails the
 * whole request.
 */
import { createHash, randomUUID } from 'node:crypto';
import { mkdir, mkdtemp, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { toAssetUrl } from '@/common/assetUrl';
import {
  type CleanedPage,
  noWatermarkTool,
  type WatermarkAnswer,
  type WatermarkPage,
} from '@/common/bridge/comicApi';
import { errorMessage } from '@/common/errors';
import { isRecord } from '@/common/isRecord';
import { maskSecrets } from '@/common/redact';
import { isUsableText } from '@/common/texts';
import { bytesFromPayload } from '../../bytesFromPayload';
import type { ChannelRegistry } from '../../channels';
import type { HostServices } from '../../services';
import { writeAssetFile } from '../../storage/assetFiles';
import { usableRoot } from '../../storage/usableRoot';
import { noWatermark, runWatermarkTool } from './runTool';

const toolLimitMs = 120_000;

const isOptional = (value: unknown, type: string) => value === undefined || typeof value === type;

const isHistoryEntry = (entry: unknown) =>
  isRecord(entry) &&
  isUsableText(entry.id) &&
  ['image', 'promptSnapshot', 'source'].every(field => isOptional(entry[field], 'string')) &&
  isOptional(entry.createdAt, 'number');

/**
 * The cast in the handler relies on this check. Image data that is readable but empty passes, so
 * that it fails its own page in `clean` and not the whole request.
 */
const isWatermarkPage = (page: unknown) =>
  isRecord(page) &&
  [page.id, page.image, page.status].every(isUsableText) &&
  Number.isSafeInteger(page.pageNo) &&
  (page.pageNo as number) > 0 &&
  bytesFromPayload(page.imageData) !== undefined &&
  isOptional(page.promptSnapshot, 'string') &&
  (page.history === undefined || (Array.isArray(page.history) && page.history.every(isHistoryEntry)));

interface Workshop {
  toolPath: string;
  rootPath: string;
  /** Work files lie below it, for as long as their page takes. */
  tempRoot: string;
}

async function clean(page: WatermarkPage, { toolPath, rootPath, tempRoot }: Workshop): Promise<CleanedPage> {
  const { id, pageNo, image, status, promptSnapshot, history = [] } = page;
  const bytes = bytesFromPayload(page.imageData);
  if (!bytes?.length) throw new Error('当前页图片数据为空');
  const folder = await mkdtemp(join(tempRoot, `comic-watermark-${pageNo}-`));
  try {
    const [inputPath, outputPath] = [join(folder, 'input.png'), join(folder, 'output.png')];
    await writeFile(inputPath, bytes);
    await runWatermarkTool({ toolPath, inputPath, outputPath, timeoutMs: toolLimitMs });
    // The tool can exit with 0 and still have written nothing, so its word isn't enough.
    const made = await stat(outputPath).catch(() => undefined);
    if (!made) throw new Error('去水印工具未生成 output.png');
    if (!made.isFile() || made.size === 0) throw new Error('去水印输出文件 output.png 为空');
    const cleaned = await readFile(outputPath);
    const hash = createHash('sha256').update(cleaned).digest('hex');
    const { filePath } = await writeAssetFile(rootPath, cleaned, hash, 'png');
    // The history keeps the address of the picture that is being replaced, under a new id;
    // `source` names the step that replaced it.
    const replaced = {
      id: `ph_${randomUUID()}`,
      image,
      ...(promptSnapshot && { promptSnapshot }),
      source: '去水印',
      createdAt: Date.now(),
    };
    // Newest first, in a new array: the request's own history stays unchanged.
    return { id, pageNo, status, image: toAssetUrl(filePath), history: [replaced, ...history] };
  } finally {
    // A throw in here would replace the page's result or its real error, so a failed removal is
    // ignored.
    await rm(folder, { recursive: true, force: true }).catch(() => {});
  }
}

export async function removeWatermarks(
  pages: readonly WatermarkPage[],
  workshop: Workshop,
): Promise<WatermarkAnswer> {
  await mkdir(workshop.tempRoot, { recursive: true });
  const answer: WatermarkAnswer = { ok: true, processed: 0, failed: 0, pages: [], errors: [], skipped: [] };
  // One page at a time, so that one tool runs at once and the answer keeps the order of the
  // request.
  for (const page of pages) {
    const { id: pageId, pageNo } = page;
    try {
      answer.pages.push(await clean(page, workshop));
    } catch (cause) {
      const error = maskSecrets(errorMessage(cause, '未知错误'));
      // This works only while `runWatermarkTool` rejects with exactly this text; any addition to
      // it would turn skipped pages into failed ones.
      if (error === noWatermark) answer.skipped.push({ pageId, pageNo });
      else answer.errors.push({ pageId, pageNo, error });
    }
  }
  const failed = answer.errors.length;
  // Skipped pages are no failures: one cleaned, one skipped and three failed give `processed: 1`,
  // `failed: 3` and `ok: false`.
  return { ...answer, ok: failed === 0, processed: answer.pages.length, failed };
}

/** Cleans pictures with a program that the user's machine may have. */
export function registerComicWatermarkHandler(
  channels: ChannelRegistry,
  { storage, paths }: Pick<HostServices, 'storage' | 'paths'>,
  getToolPath: () => string | undefined,
): void {
  channels.handle('comicRemoveWatermarks', async request => {
    const pages = isRecord(request) && Array.isArray(request.pages) ? request.pages : undefined;
    try {
      // A missing list fails here as well, since `undefined` is falsy. An empty one passes and so
      // tells whether the tool is there.
      if (!pages?.every(isWatermarkPage)) throw new Error('去水印请求无效');
      const toolPath = getToolPath();
      if (!toolPath) throw new Error(noWatermarkTool);
      const rootPath = await usableRoot(storage.getStorageRoot(), storage);
      return await removeWatermarks(pages as WatermarkPage[], { toolPath, rootPath, tempRoot: paths.jobs });
    } catch (error) {
      // No page has been started when this is reached, so they all count as failed, though
      // `errors` stays empty.
      const failed = pages?.length ?? 0;
      return {
        ok: false,
        error: errorMessage(error),
        processed: 0,
        failed,
        pages: [],
        errors: [],
        skipped: [],
      };
    }
  });
}
