import { errorMessage } from '@/common/errors';
import { platformHost } from '@/platform/platformHost';

/** Puts a file into the public object storage that the host has credentials for; answers its address. */
export async function uploadToTos(file: File): Promise<string> {
  try {
    const { uploadToTos: upload } = platformHost.http;
    if (!upload) throw new Error('当前版本不支持此操作，请使用最新的桌面客户端');
    const data = new Uint8Array(await file.arrayBuffer());
    const answer = await upload({ filename: file.name, mimeType: file.type, data });
    if (!answer.success) throw new Error(answer.error || '上传失败');
    return answer.url;
  } catch (cause) {
    throw new Error(`文件上传失败: ${errorMessage(cause)}`, { cause });
  }
}
