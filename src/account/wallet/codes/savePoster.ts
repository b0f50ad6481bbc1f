import { base64DataUrlToBlob } from '@/common/localUrl';
import { extensionForMimeType } from '@/common/mediaTypes';
import { toast } from '@/kit/dialogs/toast';
import { webLinkOf } from '@/platform/openLink';
import { platformHost } from '@/platform/platformHost';

const failure = '保存失败,请重试';
const notAnImage = '图片无效,无法保存';

async function decode(image: string): Promise<ArrayBuffer | undefined> {
  if (!/^data:[^,]*;base64[^,]*,/i.test(image)) return undefined;
  try {
    return await base64DataUrlToBlob(image).arrayBuffer();
  } catch {
    return undefined;
  }
}

/** A studio that runs in a browser's tab has the disk, but no save dialog. */
const canAskWhere = () => platformHost.capabilities.localFiles && 'selectSaveFile' in platformHost.media;

async function saveToDisk(image: string, fileName: string, extension: string) {
  const filePath = await platformHost.media
    .selectSaveFile({
      title: '保存海报',
      defaultPath: fileName,
      filters: [{ name: '图片', extensions: [extension] }],
    })
    .catch(() => Promise.reject(new Error(failure)));
  if (!filePath) return;
  const bytes = await decode(image);
  if (!bytes) throw new Error(notAnImage);
  const answer = await platformHost.media.writeBinaryFile({ filePath, buffer: new Uint8Array(bytes) });
  if (!answer.success) throw new Error(answer.error || '写入失败');
  toast.success('已保存');
}

function download(image: string, fileName: string) {
  // A promoter wrote the address, and a link of another scheme could run a script in this page.
  const href = image.startsWith('data:image/') ? image : webLinkOf(image);
  if (!href) throw new Error(notAnImage);
  // Browsers don't download from another origin but go there, which must not be in this tab.
  Object.assign(document.createElement('a'), {
    href,
    download: fileName,
    target: '_blank',
    rel: 'noopener',
  }).click();
}

export async function savePoster(image: string, name = '暗号海报'): Promise<void> {
  const mimeType = /^data:(image\/[^;,]+)/i.exec(image)?.[1] ?? '';
  const extension = extensionForMimeType(mimeType.toLowerCase()) ?? 'png';
  const fileName = `${name}-${Date.now()}.${extension}`;
  try {
    if (canAskWhere()) await saveToDisk(image, fileName, extension);
    else download(image, fileName);
  } catch (error) {
    toast.failure('保存失败', error);
  }
}
