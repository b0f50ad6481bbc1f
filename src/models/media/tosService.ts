import { failedAt } from '@/common/errors';
import { createLog } from '@/common/log';
import { platformHost } from '@/platform/platformHost';
import { runMediaJob } from './runMediaJob';

const log = createLog('TOS');

/** Puts a file into the public object storage that the host has credentials for. */
export async function uploadFileToTos(file: File, name = file.name) {
  try {
    if (platformHost.kind !== 'desktop') throw new Error('网页版不支持上传这个文件，请使用桌面版。');
    const { uploadToTos: upload } = platformHost.http;
    if (!upload) throw new Error('当前 Tavrel 版本过低，请更新后重试');
    const { data } = await runMediaJob('read', file);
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
