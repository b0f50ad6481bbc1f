/*
 * Shows the file of a node's medium, by a route that depends on what the node holds. A stored path
 * is tried first, with a search by content hash behind it. Without one, an asset URL or file path
 * is turned into candidate places, and the first that can be shown wins. Embedded pictures and
 * videos are saved after a confirmation and then shown, while other URLs end in a toast that says
 * why. A path found by hash or by saving is written back to the node, so the next call can go
 * straight to it.
 */
import { locatedMedium } from '@/canvas/model/nodeMedia';
import { peekCanvasReadonly } from '@/canvas/model/readonlyState';
import type { CanvasNodeData } from '@/canvas/model/records';
import { assetHashOf, isAssetReference, toPlatformFilePath } from '@/common/assetUrl';
import { isContentHash } from '@/common/contentHash';
import { createLog } from '@/common/log';
import { assetExtensions, extensionOf } from '@/common/mediaTypes';
import { isFilledText } from '@/common/texts';
import { isWebAddress } from '@/common/webAddress';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { promptDesktopOnly } from '@/kit/dialogs/promptDesktopOnly';
import { toast } from '@/kit/dialogs/toast';
import { platformHost } from '@/platform/platformHost';
import { updateNodeData } from '@/projects/services';
import { fileStorageService } from '@/storage/fileStorage';
import { toDisplayMediaUrl } from '@/storage/media/displayUrl';
import { findMediaByHash, mediaFolders } from '@/storage/media/findByHash';
import { assetManager } from '@/storage/services';
import { resolveStorageRoot } from '@/storage/storageRoot';

const log = createLog('openLocalLocation');

type Medium = NonNullable<ReturnType<typeof locatedMedium>>;

const downloadAdvice = '您可以右键点击该节点，选择"下载"将其保存到本地。';

const firstText = (...values: unknown[]) => values.find(isFilledText);

const show = (path: string) => platformHost.media.showItemInFolder(path);

export function rememberPath(nodeId: string, localFilePath: string) {
  // On a read-only canvas the file is still shown; only the note of its path is left out.
  if (!peekCanvasReadonly()) updateNodeData(nodeId, { localFilePath });
}

async function showStoredPath(nodeId: string, path: string, hash: string | undefined, kind: Medium['kind']) {
  const { success, error = '未知错误' } = await show(path);
  if (success) return;
  // Without a hash there is nothing to search by, and the first error is reported.
  const moved = hash && (await findMediaByHash(hash, kind));
  // The new path is remembered only once it could be shown, so a failed search never replaces the
  // stored one. The toast below then speaks of the stored path's error.
  if (moved && (await show(moved)).success) return rememberPath(nodeId, moved);
  toast.error(
    /not exist|ENOENT|不存在/i.test(error)
      ? '无法打开文件位置：文件已不在磁盘上，可能已被手动删除。'
      : `无法打开文件位置：${error}\n提示：节点的文件路径可能已过期。`,
  );
}

/** Where the file behind an asset URL may lie. A bare hash tells neither its folder nor its extension. */
export async function placesOfAsset(url: string): Promise<string[]> {
  const { media, shell } = platformHost;
  const hash = assetHashOf(url);
  // A URL without a hash names its own file, so there is a single place.
  if (!hash) return [toPlatformFilePath(url, shell.platform)];
  // If one of the three lookups rejects, all places are lost; `showAsset` catches that and ends in
  // its warning.
  const [{ cacheDir }, root, record] = await Promise.all([
    media.getAssetCacheDir(),
    resolveStorageRoot(),
    assetManager.findByHash(hash),
  ]);
  const separator = shell.platform === 'win32' ? '\\' : '/';
  // An extension in the URL settles the name; otherwise every known one is tried. On Linux, with
  // the cache at `/cache` and the root at `/root`, a bare hash gives `/cache/<hash>.<extension>`
  // for each extension, then `/root/assets/<hash>.<extension>` for each.
  const extensions = extensionOf(url) ? [extensionOf(url)] : assetExtensions;
  // A missing cache folder or root adds no places, rather than paths that begin with "undefined".
  const named = [cacheDir, root && `${root}${separator}assets`].flatMap(folder =>
    folder ? extensions.map(extension => `${folder}${separator}${hash}.${extension}`) : [],
  );
  // The record holds a full path, so it goes ahead of the guessed names.
  return record ? [record.filePath, ...named] : named;
}

async function showAsset(url: string) {
  try {
    for (const path of await placesOfAsset(url)) {
      // A file that exists but cannot be shown does not end the search; the next place gets its
      // turn.
      if ((await platformHost.media.checkFileExists(path)) && (await show(path)).success) return;
    }
  } catch (error) {
    log.error('打开 asset 文件失败:', error);
  }
  toast.warning('没有找到这个素材的本地文件，它可能已被移动或删除。');
}

/** The folder to save into. Where there is none, the user reads why. */
async function findStorageRoot(): Promise<string | undefined> {
  const advice = '请先在设置中配置存储路径';
  try {
    const rootPath = await resolveStorageRoot({ ensureDefault: true });
    if (rootPath) return rootPath;
    toast.error(`无法获取默认存储路径，${advice}`);
  } catch (error) {
    toast.failure(`无法获取默认存储路径，${advice}`, error);
  }
  return undefined;
}

async function saveAndShow(nodeId: string, data: CanvasNodeData, { url, kind }: Medium) {
  const rootPath = await findStorageRoot();
  if (!rootPath) return;
  // Ten characters of the prompt, or else of the label, with everything but ASCII letters, digits
  // and the common Chinese characters turned into underscores: "A cat, red!" becomes "A_cat__red".
  // If nothing is left, or one underscore, the name is "media".
  const words = (firstText(data.prompt, data.label) ?? '')
    .slice(0, 10)
    .replace(/[^A-Za-z0-9\u4e00-\u9fa5]/g, '_');
  const filename = fileStorageService.generateFilename(
    words.replace(/^_?$/, 'media'),
    kind === 'video' ? 'mp4' : 'png',
  );
  const message = `此文件还未保存到本地。\n\n是否现在保存到以下位置？\n${rootPath}/${mediaFolders[kind][0]}/${filename}`;
  if (!(await confirmDialog({ title: '保存到本地', message, confirmLabel: '保存', danger: false }))) return;

  // Audio does not get this far, since `whyNoFile` has an answer for it.
  const save = kind === 'video' ? fileStorageService.saveVideo : fileStorageService.saveImage;
  const { success, path, error } = await save('default', filename, url);
  // A success without a path counts as a failure, because there would be nothing to remember or
  // show.
  if (!success || !path) return toast.error(`保存文件失败：${error || '保存失败'}`);
  rememberPath(nodeId, path);
  await show(path);
}

/**
 * Answers undefined only for a `data:` URL that is not audio, and that is what lets the caller go
 * on to save it.
 */
function whyNoFile({ url, kind }: Medium): string | undefined {
  if (url.startsWith('blob:'))
    return '此文件是浏览器的临时URL。\n通常这类文件无法长期保存。\n建议您重新生成文件。';
  if (isWebAddress(url)) return `此文件是从网络加载的远程文件。\n无法直接保存到本地。\n${downloadAdvice}`;
  if (!url.startsWith('data:')) return `未知的文件格式，无法保存。\n格式：${url.slice(0, 50)}...`;
  return kind === 'audio' ? `这段音频存在项目数据里，还没有本地文件。\n${downloadAdvice}` : undefined;
}

/** Shows a node's file in the system's file manager. A medium that lives only in the project is saved first. */
export async function openLocalLocation(nodeId: string, data: CanvasNodeData): Promise<void> {
  const medium = locatedMedium(data);
  // The stored path of a node with several pictures names only one of them. The browser edition stores a hash, not a
  // path.
  const isOneOfSeveral = (data.images?.length ?? 0) > 1 && isAssetReference(medium?.url ?? '');
  // With several pictures the path is set aside only when the shown one is an asset reference,
  // which leads to its own file. If the shown one is a web address, the stored path is still
  // tried.
  const storedPath =
    isOneOfSeveral || isContentHash(data.localFilePath ?? '') ? undefined : data.localFilePath;
  // Asked before the platform, so a node without media gets this answer in the browser edition
  // too.
  if (!medium && !storedPath) return toast.warning('该节点没有媒体文件');
  if (!platformHost.capabilities.localFiles) return promptDesktopOnly('打开文件位置');
  try {
    // Awaited inside the `try`, so that a rejection ends in the toast below instead of reaching
    // the caller.
    if (storedPath) return await showStoredPath(nodeId, storedPath, data.hash, medium?.kind ?? 'image');
    // Only narrows the type: with neither medium nor path, the function has already returned.
    if (!medium) return;
    // Takes asset and file URLs, absolute paths, and drive paths with either slash, such as
    // `C:\a.png` and `C:/a.png`.
    if (/^(asset:|file:|\/|[A-Za-z]:[\\/])/.test(medium.url))
      return await showAsset(toDisplayMediaUrl(medium.url));
    const reason = whyNoFile(medium);
    if (reason) toast.warning(reason);
    else await saveAndShow(nodeId, data, medium);
  } catch (error) {
    toast.failure('无法打开文件位置', error);
  }
}
