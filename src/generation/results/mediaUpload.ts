import { isAssetReference } from '@/common/assetUrl';
import { mediaUrlToBlob } from '@/models/media/loadMedia';
import { runMediaJob } from '@/models/media/runMediaJob';
import { cosUploadService } from '@/models/media/uploadService';
import { readAddressBlob } from '@/storage/media/assetBytes';
import { platformMedia } from '@/storage/media/platformMedia';

const unknownType = 'application/octet-stream';

/** The first that matches holds: "audio/mp4" must come before "mp4". */
const extensions: readonly [RegExp, string][] = [
  [/png/, 'png'],
  [/jpe?g/, 'jpg'],
  [/webp/, 'webp'],
  [/gif/, 'gif'],
  [/quicktime/, 'mov'],
  [/m4a|mp4a|audio\/mp4/, 'm4a'],
  [/mp4/, 'mp4'],
  [/webm/, 'webm'],
  [/mpeg/, 'mp3'],
  [/wav/, 'wav'],
];

function getExtensionFromMimeType(mimeType: string | undefined, fallback: string): string {
  const type = mimeType?.toLowerCase() ?? '';
  return extensions.find(([pattern]) => pattern.test(type))?.[1] ?? fallback;
}

async function readAssetBlob(assetUrl: string): Promise<Blob> {
  if (!platformMedia().readAssetFile) throw new Error('当前环境不支持读取本地 asset 文件');
  return readAddressBlob(assetUrl, unknownType);
}

// An error page must not be uploaded as the medium.
const urlToBlob = async (url: string): Promise<Blob> =>
  isAssetReference(url) ? readAssetBlob(url) : mediaUrlToBlob(url);

async function uploadBlobWithInternalService(blob: Blob, filename: string): Promise<string> {
  const file = new File([blob], filename, { type: blob.type || unknownType });
  return (await cosUploadService.uploadFile(file)).url;
}

const referenceUploader = (name: string, extension: string) => async (mediaUrl: string) => {
  const file = await urlToBlob(mediaUrl);
  const blob = name === 'image' ? await runMediaJob('picture', file) : file;
  return uploadBlobWithInternalService(
    blob,
    `${name}-${Date.now()}.${getExtensionFromMimeType(blob.type, extension)}`,
  );
};

/** Puts a medium where models can read it, whatever its address. Each fails with a text for the user. */
export const MediaUploadHelper = {
  readAssetBlob,
  urlToBlob,
  getExtensionFromMimeType,
  uploadBlobWithInternalService,
  uploadImageForReference: referenceUploader('image', 'png'),
  uploadVideoForReference: referenceUploader('video', 'mp4'),
};
