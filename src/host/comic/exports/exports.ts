import { join, resolve } from 'node:path';
import { mapWithLimit } from '@/common/async';
import type { ExportedComic } from '@/common/bridge/comicApi';
import { errorMessage } from '@/common/errors';
import { sniffImageType } from '@/common/imageType';
import { createLog } from '@/common/log';
import { maskSecrets } from '@/common/redact';
import { isWebAddress } from '@/common/webAddress';
import { bytesFromPayload } from '../../bytesFromPayload';
import type { Caller, ChannelRegistry } from '../../channels';
import { isTaken } from '../../drafts/draftFolders';
import { resultOf } from '../../resultOf';
import type { HostServices } from '../../services';
import { writeWholeFile } from '../../storage/replaceFile';
import { audioExtension } from './audioExtension';
import { describeSource } from './describeSource';
import { atOnce, makeAhead } from './makeAhead';
import { createExportMedia, voiceoverLimits } from './media';
import {
  archiveName,
  collectVoiceoverEntries,
  type ProjectEntry,
  planPageImages,
  planProjectZip,
  safeFileName,
} from './plan';
import { transcodeToPng } from './toPng';
import { writeZip, type ZipEntry } from './writeZip';

const log = createLog('ComicExport');
const imagesLog = createLog('ComicImagesExport');

const cancelled = { success: false, cancelled: true } as const;
const zipFilter = { name: 'ZIP 压缩包', extensions: ['zip'] };

const causeOf = (error: unknown) => maskSecrets(errorMessage(error, '未知错误'));

const withSuffix = (path: string, suffix: string) => path.replace(/\.png$/, `${suffix}.png`);

/** What sets these files apart from those of another comic with the same name: nothing, " (2)", … */
async function freeSuffix(paths: readonly string[]): Promise<string> {
  for (let count = 1; ; count++) {
    const suffix = count > 1 ? ` (${count})` : '';
    const taken = await Promise.all(paths.map(path => isTaken(withSuffix(path, suffix))));
    if (!taken.includes(true)) return suffix;
  }
}

/** Saves a comic, or parts of it, where the user says. */
export function registerComicExportHandlers(
  channels: ChannelRegistry,
  services: Pick<HostServices, 'storage' | 'installation' | 'desktop' | 'paths' | 'getFfmpegPath'>,
): void {
  const { desktop, paths, getFfmpegPath } = services;
  const media = createExportMedia(services);
  const loadPng = async (source: string) =>
    transcodeToPng(await media.readImage(source), { jobsFolder: paths.jobs, getFfmpegPath });

  const chooseFile = (caller: Caller, title: string, name: string, filter = zipFilter) =>
    desktop.chooseSaveFile(caller, {
      title,
      suggestedPath: resolve(paths.downloads, name),
      filters: [filter],
    });

  async function exportProject(caller: Caller, comic: ExportedComic, name: string) {
    const filePath = await chooseFile(caller, '导出漫画项目', `project_${name}.zip`);
    if (!filePath) return cancelled;
    let imageCount = 0;
    async function entryOf(planned: ProjectEntry): Promise<ZipEntry> {
      if ('content' in planned) return planned;
      const { zipPath, pageNo, source } = planned;
      const content = await loadPng(source).catch(error => {
        throw new Error(`第 ${pageNo} 页图片 ${describeSource(source)} 导出失败：${causeOf(error)}`);
      });
      imageCount += 1;
      return { zipPath, content };
    }
    await writeZip(filePath, makeAhead(planProjectZip(comic), entryOf));
    const pageCount = comic.pages.length;
    log.info(`Exported ${pageCount} pages, ${imageCount} images to ${filePath}`);
    return { success: true, filePath, pageCount, imageCount };
  }

  async function exportVoices(caller: Caller, comic: ExportedComic, name: string) {
    const voices = collectVoiceoverEntries(comic);
    if (voices.length === 0) throw new Error('没有可导出的配音音频');
    const filePath = await chooseFile(caller, '导出配音音频包', `project_${name}_配音音频.zip`);
    if (!filePath) return cancelled;
    async function* entries(): AsyncGenerator<ZipEntry> {
      let budget = voiceoverLimits.maxTotalBytes;
      for (const { pageNo, source } of voices) {
        const content = await media.readVoice(source, budget).catch(error => {
          throw new Error(`读取第 ${pageNo} 页配音失败（${describeSource(source)}）：${causeOf(error)}`);
        });
        budget -= content.length;
        yield { zipPath: `page_${pageNo}.${audioExtension(content)}`, content };
      }
    }
    await writeZip(filePath, entries());
    log.info(`Exported ${voices.length} voiceovers to ${filePath}`);
    return { success: true, filePath, audioCount: voices.length };
  }

  async function exportPageImages(caller: Caller, comic: ExportedComic, pageNos?: readonly number[]) {
    const plan = planPageImages(comic, pageNos);
    if (plan.length === 0) throw new Error('没有可导出的成图页');
    const dirPath = await desktop.chooseFolder(caller, { title: '选择多图导出目录', isForSaving: true });
    if (!dirPath) return cancelled;
    const suffix = await freeSuffix(plan.map(({ fileName }) => join(dirPath, fileName)));
    let failed = 0;
    await mapWithLimit(plan, atOnce, async ({ pageNo, fileName, source }) => {
      try {
        await writeWholeFile(withSuffix(join(dirPath, fileName), suffix), await loadPng(source));
      } catch (error) {
        failed += 1;
        imagesLog.error(`第 ${pageNo} 页导出失败（${describeSource(source)}）：${causeOf(error)}`);
      }
    });
    const imageCount = plan.length - failed;
    imagesLog.info(`Exported ${imageCount} images (${failed} failed) to ${dirPath}`);
    return { success: true, dirPath, imageCount, failed };
  }

  /** The picture keeps its bytes and its type. */
  async function exportPageImage(caller: Caller, source: string, defaultName: unknown, payload: unknown) {
    let bytes = bytesFromPayload(payload);
    if (isWebAddress(source)) bytes = await media.readImage(source);
    if (!bytes?.length) throw new Error('非 HTTP 图片导出缺少可验证的图片字节');
    const { extension, mimeType } = sniffImageType(source, bytes);
    const name = `${safeFileName(defaultName, 80, 'comic-page')}.${extension}`;
    const filter = { name: mimeType, extensions: [extension] };
    const filePath = await chooseFile(caller, '保存页面图片', name, filter);
    if (!filePath) return cancelled;
    await writeWholeFile(filePath, bytes);
    return { success: true, filePath, mimeType };
  }

  channels.handleFrom('comicExportProject', (caller, request) =>
    resultOf(async () => {
      const { comic, projectName, mode } = request;
      const exportAs = mode === 'voiceover-audio' ? exportVoices : exportProject;
      return exportAs(caller, comic, archiveName(projectName));
    })(),
  );
  channels.handleFrom('comicExportPageImages', (caller, request) =>
    resultOf(async () => exportPageImages(caller, request.comic, request.pageNos))(),
  );
  channels.handleFrom('comicExportPageImage', (caller, request) =>
    resultOf(async () =>
      exportPageImage(caller, String(request.source ?? '').trim(), request.defaultName, request.buffer),
    )(),
  );
}
