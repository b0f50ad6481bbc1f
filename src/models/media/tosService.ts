import { failedAt } from '@/common/errors';
import { createLog } from '@/common/log';
import { platformHost } from '@/platform/platformHost';

const log = createLog('TOS');

const desktopOnly = [
  '❌ 未检测到桌面环境',
  '此功能必须在桌面应用中运行。',
  '当前页面似乎是在浏览器中打开的，请使用打包后的桌面应用。',
].join('\n');

/** Puts a file into the public object storage that the host has credentials for. */
export async function uploadFileToTos(file: File, name = file.name) {
  try {
    if (platformHost.kind !== 'desktop') throw new Error(desktopOnly);
    const { uploadToTos: upload } = platformHost.http;
    if (!upload) throw new Error('桌面接口版本过旧，不支持 TOS 上传。\n请将应用更新到最新版本。');
    const data = new Uint8Array(await file.arrayBuffer());
    const answer = await upload({ filename: name, mimeType: file.type, data });
    if (!answer.success) throw new Error(answer.error || '上传失败');
    return { url: answer.url, objectKey: answer.objectKey, bucket: answer.bucket };
  } catch (cause) {
    log.error('Upload error:', cause);
    throw failedAt('文件上传失败', cause);
  }
}

/** Answers the file's public address. */
export const uploadToTos = async (file: File): Promise<string> => (await uploadFileToTos(file)).url;
