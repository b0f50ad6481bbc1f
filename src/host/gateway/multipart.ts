import type { MultipartFile } from '@/common/bridge/gatewayApi';
import { isRecord } from '@/common/isRecord';
import { bytesFromPayload } from '../bytesFromPayload';

const escapes: Record<string, string> = { '"': '%22', '\r': '%0D', '\n': '%0A' };

/** A name as browsers write it: a quote or line break would end its header. */
const quoted = (name: string) =>
  `"${String(name).replace(/["\r\n]/g, character => escapes[character] ?? '')}"`;

/** Fields and files as one body, with the content type that names its boundary: the prefix and the time. */
export function multipartBody(
  boundaryPrefix: string,
  fields: Record<string, string> | undefined,
  files: readonly MultipartFile[] = [],
) {
  // A text would be taken apart into its characters, each a field or file of its own.
  if ((fields && !isRecord(fields)) || !Array.isArray(files)) throw new Error('表单格式无效');
  const boundary = `${boundaryPrefix}${Date.now().toString(16)}`;
  const pieces: Buffer[] = [];
  const add = (lines: string[], content: string | Buffer) =>
    pieces.push(
      Buffer.from(`--${boundary}\r\n${lines.join('\r\n')}\r\n\r\n`),
      typeof content === 'string' ? Buffer.from(content) : content,
      Buffer.from('\r\n'),
    );

  for (const [name, value] of Object.entries(fields ?? {})) {
    add([`Content-Disposition: form-data; name=${quoted(name)}`], String(value));
  }
  for (const { fieldName, fileName, mimeType, buffer } of files) {
    add(
      [
        `Content-Disposition: form-data; name=${quoted(fieldName)}; filename=${quoted(fileName)}`,
        `Content-Type: ${String(mimeType).replace(/[\r\n]+/g, ' ')}`,
      ],
      bytesFromPayload(buffer) ?? Buffer.alloc(0),
    );
  }
  pieces.push(Buffer.from(`--${boundary}--\r\n`));
  return { contentType: `multipart/form-data; boundary=${boundary}`, body: Buffer.concat(pieces) };
}
