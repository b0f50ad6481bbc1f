/** What the reader is told of a page in place of a medium, also by the host. */
export const notAMediumText = '下载到的不是素材文件，链接可能已失效';

const vectorPicture = /^\uFEFF?\s*(<\?xml[^>]*>\s*)?(<!--.*?-->\s*|<!doctype svg[^>]*>\s*)*<svg[\s>]/is;
/** PDF, archives and office files, databases, programs. */
const documents = [
  '%PDF',
  'PK\x03\x04',
  '\x1f\x8b',
  '7z\xbc\xaf',
  'Rar!',
  'SQLite format',
  '\x7fELF',
  'MZ',
  '\xd0\xcf',
];

/** No medium but a vector picture does without them in its first kilobyte. Texts hold tabs, line ends and escapes. */
const isControl = (byte: number) => byte < 32 && ![9, 10, 12, 13, 27].includes(byte);

/**
 * Fails for texts and documents. Expired links and networks that want a login answer a page with status 200, whatever
 * type they claim. And a project may come from anybody, and the addresses that it names are asked from this
 * machine: what a service of the user's own network answers must not end up in a package or in an upload.
 */
export async function refuseForeignDocument(blob: Blob): Promise<void> {
  const start = new Uint8Array(await blob.slice(0, 1024).arrayBuffer());
  const text = String.fromCharCode(...start);
  const isDocument = documents.some(beginning => text.startsWith(beginning));
  if (isDocument || (!start.some(isControl) && !vectorPicture.test(text))) throw new Error(notAMediumText);
}
