/*
 * Turns web links into canvas nodes. All links are downloaded at once, and each ends as a file, a
 * URL or a message for the user. URLs become picture nodes that keep pointing at the remote
 * address. Files and messages go on together to importFiles, which builds the file nodes and shows
 * the failures.
 */
import { addToCanvas, buildContentNode } from '@/canvas/model/commands/addNodes';
import { tagOriginalityChannel } from '@/canvas/model/originality/nodeOriginality';
import type { OriginalityChannel } from '@/canvas/model/originality/records';
import type { Point } from '@/canvas/model/records';
import { decodeAssetText } from '@/common/assetUrl';
import { withTimeout } from '@/common/async';
import { loadImageElement } from '@/common/loadImageElement';
import { createLog } from '@/common/log';
import { toast } from '@/kit/dialogs/toast';
import { currentProject, leftOriginProject } from '@/projects/open/openProject';
import { mediaExtensionForType, mediaExtensionOf } from '@/storage/assets/persistMedia';
import { fetchThroughHost } from '@/storage/media/assetBytes';
import { selectsItself } from '../results/besideSource';
import { importFiles } from './importFiles';
import { importGridCell } from './importPlaces';

const log = createLog('canvas');

const patienceMs = 8000;

/** Whether a text is a link to the web. Any other address that a drag names could be a private file of this machine. */
export const isWebLink = (text: string) => /^https?:\/\/\S+$/i.test(text) && URL.canParse(text);

async function fetchLink(url: string): Promise<Blob> {
  const proxied = await fetchThroughHost(url, '');
  if (proxied) return proxied;
  const response = await fetch(url);
  if (!response.ok) throw new Error('下载失败');
  return response.blob();
}

const showsAsPicture = (url: string) =>
  withTimeout(loadImageElement(url), patienceMs, '图片加载超时').then(
    () => true,
    () => false,
  );

/** The medium as a file, the link itself for a picture that can be shown but not read, or why there is neither. */
async function download(url: string, index: number): Promise<File | URL | string> {
  try {
    const body = await fetchLink(url);
    // With no usable type the extension comes from the address, else jpg. A wrong guess is caught
    // later, when inspectFile can't read a picture size.
    const isUntyped = /^$|octet-stream/.test(body.type);
    const extension = isUntyped ? (mediaExtensionOf(url) ?? 'jpg') : mediaExtensionForType(body.type);
    if (!extension) return '这个链接不是图片、视频或音频，无法导入';
    // The index keeps names apart when several downloads finish in the same millisecond.
    return new File([body], `downloaded-${Date.now()}-${index}.${extension}`, {
      type: isUntyped ? '' : body.type,
    });
  } catch (error) {
    log.warn('下载网络图片失败:', error);
    // An image element may show a cross-origin picture whose bytes fetch is not allowed to read,
    // so a failed download is tried once more this way.
    return (await showsAsPicture(url)) ? new URL(url) : '下载失败：链接已失效或无法访问';
  }
}

/** Downloads what the links lead to, and imports it as files are imported. */
export async function importLinks(
  urls: readonly string[],
  point: Point,
  channel: OriginalityChannel,
): Promise<void> {
  const projectId = currentProject()?.id;
  toast.info('正在下载链接里的素材…', 1500);
  // One dead link can't reject the whole batch, since download turns its failures into results.
  const results = await Promise.all(urls.map(download));
  // The user may have switched projects during the download; the nodes must not land in another
  // one.
  if (leftOriginProject(projectId)) return;

  const files = results.filter(result => result instanceof File || typeof result === 'string');
  const fileCount = files.filter(file => file instanceof File).length;
  const nodes = results
    .filter(result => result instanceof URL)
    .map(({ href, pathname }, index) => {
      const fileName = decodeAssetText(pathname.split('/').at(-1) ?? '') || '网络图片';
      const data = tagOriginalityChannel(channel, {
        mode: 'IMAGE',
        image: href,
        fileName,
        status: 'success',
      });
      // Pictures take the cells after the files. With two files the grid has two columns, so the
      // first picture gets index 2: first column, second row.
      return buildContentNode(importGridCell(point, fileCount + index, fileCount || results.length), data);
    });
  if (nodes.length > 0) addToCanvas({ nodes, select: channel === 'paste' && selectsItself() });
  await importFiles(files, { point, channel });
}
