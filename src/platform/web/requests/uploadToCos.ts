/*
 * Uploads one piece of data to the object storage and answers with its address. The credential has
 * to come first, because it holds the key's prefix, the bucket and perhaps a CDN domain; then the
 * blob is written, and last its size is reported. A failure in the first two steps comes back as a
 * value whose code tells them apart, while a failed report is only logged.
 */
import type { CosUpload } from '@/common/bridge/objectStorageApi';
import { errorCode, errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import { newObjectKey } from '@/common/objectKey';
import type { CosStsCredential } from '@/common/storageCredential';
import { textOrEmpty } from '@/common/texts';
import type { HttpFacet } from '../../platformHost';
import { unknownType } from '../media/rows';
import { objectAddress } from '../storage/cosSignature';
import { writeObject } from '../storage/objectTransfer';
import { askBackEnd, httpFailure } from './backEnd';

const log = createLog('COS');

const askCos = (path: string, body: object) => askBackEnd('POST', `/api/admin/api/cos/${path}`, body, 15_000);

async function fetchCredential({ fileType, category }: CosUpload): Promise<CosStsCredential> {
  // An empty category becomes undefined, which JSON.stringify leaves out of the request.
  const { ok, status, body, fields } = await askCos('sts', { fileType, category: category || undefined });
  if (ok && body) return body as CosStsCredential;
  const message = textOrEmpty(fields.message) || `STS 签发失败（HTTP ${status}）`;
  // The code is taken from `code`, or else from `error`; with neither, httpFailure sets none.
  throw httpFailure(message, status, textOrEmpty(fields.code) || textOrEmpty(fields.error));
}

async function report(upload: { bytes: number; fileType: string; key: string }) {
  const { ok, status } = await askCos('upload/report', upload);
  if (!ok) throw new Error(`上传字节上报失败（HTTP ${status}）`);
}

/** Puts a reference into the public bucket, where the models can fetch it. */
export const createWebUploadToCos =
  (write = writeObject): HttpFacet['uploadToCos'] =>
  async upload => {
    let credential: CosStsCredential;
    try {
      credential = await fetchCredential(upload);
    } catch (error) {
      return {
        success: false,
        code: errorCode(error) ?? 'STS_FAILED',
        error: `[COS] ${errorMessage(error)}`,
      };
    }
    const { fileType, filename, mimeType, data } = upload;
    const { prefix, bucket, cdnDomain } = credential;
    const key = newObjectKey(prefix, filename, mimeType);
    const blob = new Blob([data as BlobPart]);
    try {
      // Thrown inside the try, so that a string comes back as UPLOAD_FAILED like any other failed
      // upload, not as a rejection.
      if (typeof data === 'string') throw new Error('网页版不能读取本机文件');
      await write(credential, key, blob, mimeType || unknownType);
    } catch (error) {
      return { success: false, code: 'UPLOAD_FAILED', error: `[COS] 上传失败: ${errorMessage(error)}` };
    }
    // Not awaited: the object is stored already, so a slow or failed report mustn't hold up or
    // undo the success.
    report({ bytes: blob.size, fileType, key }).catch(error => log.warn('上报失败', error));
    // Without a CDN domain the address is built from the credential and the key.
    const url = cdnDomain ? `https://${cdnDomain}/${key}` : objectAddress(credential, key);
    return { success: true, url, key, bucket };
  };
